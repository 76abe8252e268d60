/*
 * Decides when copies of edited files may be cleaned up, and gathers what the cleanup needs.
 * `hooksFor` makes a pair of hooks: `before` captures the session records, and `after` reads the
 * transfer lists, merges their references and calls `reclaimEditCopies`. `runDaily` runs such a
 * pair for the remembered owner. Both ways share `last`, which holds back a further run for the
 * same `savedAt` until a day has passed.
 */
import { lstatSync } from 'node:fs';
import { setImmediate as breathe } from 'node:timers/promises';
import { transferTasksKey } from '../../../common/storedTransfers';
import type { ShellPage } from '../../../shell/types';
import { createMainLogger } from '../../log/logger';
import type { AppStorage } from '../../storage/AppStorage';
import type { EditStorage } from '../EditStorage';
import type { NativeEditAccess } from '../NativeEdit';
import { collectEditReferences } from '../records/collectEditReferences';
import type { EditSessionStore } from '../records/EditSessionStore';
import { isGenuineEditFolder } from '../records/editPaths';
import type { EditSessionRecord } from '../records/sessionRecord';
import type { RecoveryHooks } from '../UnsentEdits';
import { reclaimEditCopies } from './reclaimEditCopies';

const log = createMainLogger('ipc:nativeOpen');

interface ReclamationNeeds {
  storage: EditStorage;
  appStorage: Pick<AppStorage, 'database'>;
  recovery: { isBusinessOwner(page: ShellPage): boolean };
}

const dayMs = 24 * 60 * 60 * 1000;

/** Removes copies that nobody needs any more, once a sign-in and then once a day. */
export class EditReclamation {
  private last?: { savedAt: number; at: number };
  /** For whom it may run again. */
  private owner?: { page: ShellPage; access: NativeEditAccess };

  constructor(private readonly needs: ReclamationNeeds) {}

  /** To be called now and then: some clients run for months. */
  async runDaily(): Promise<void> {
    if (!this.owner) return;
    const { page, access } = this.owner;
    const { before, after } = this.hooksFor(page, access);
    // Both hooks go to `take` as one task. No recovery comes between them here, so the snapshot
    // holds the records as they are at that moment.
    await access.context.edits.recoveries.take(async () => {
      before();
      await after();
    });
  }

  /** Around the recovery of unsent edits, for the page whose transfer lists are those that are kept. */
  hooksFor(page: ShellPage, access: NativeEditAccess): RecoveryHooks {
    const { context, savedAt, isCurrent } = access;
    const { uid, edits } = context;
    const { recovery } = this.needs;
    if (recovery.isBusinessOwner(page)) this.owner = { page, access };
    // Due at first, since `last` is missing, and after a new sign-in, since `savedAt` differs.
    // With the same `savedAt`, 23 hours after the last run is too early and 24 hours is enough.
    const isDue = () => this.last?.savedAt !== savedAt || Date.now() - this.last.at >= dayMs;
    const isAllowed = () => isCurrent() && isDue() && recovery.isBusinessOwner(page);
    let beforeRecovery: Map<string, EditSessionRecord> | undefined;
    return {
      before: () => {
        if (isAllowed()) beforeRecovery = snapshotEditSessions(edits.sessions);
      },
      after: async () => {
        await breathe();
        if (!beforeRecovery || !isAllowed()) return;
        const { storage, appStorage } = this.needs;
        const family = appStorage.database?.readTransferFamily(transferTasksKey(uid), originsOf(page));
        if (!family) return;
        const references = collectEditReferences(uid, family);
        // References from lists that pages read or wrote earlier count too. If those can't be
        // merged, nothing is removed and `last` stays as it was, so the next call tries again.
        if (!storage.transferLists.mergeObservedEditReferences(uid, references)) return;
        await reclaimEditCopies(storage, {
          uid,
          references,
          beforeRecovery,
          isCurrent: isAllowed,
          isMoving: fileId => context.manager?.isMoving(fileId) ?? false,
          onWorkRemoved: uuid => context.manager?.forgetReclaimedWorkDirectory(uuid),
          onError: code => log.warn('edit copy reclamation skipped', { code }),
        });
        // A run that was cut short because the page or account changed isn't counted as done.
        if (isAllowed()) this.last = { savedAt, at: Date.now() };
      },
    };
  }
}

function snapshotEditSessions(sessions: EditSessionStore): Map<string, EditSessionRecord> {
  // A missing root means no records, but a root that exists and isn't genuine throws rather than
  // passing as empty.
  if (isGenuineEditFolder(sessions.rootDir)) return sessions.reclaimRecords();
  if (!lstatSync(sessions.rootDir, { throwIfNoEntry: false })) return new Map();
  throw new Error('Invalid edit session root');
}

/** Pages have called the origin of files by either name. */
function originsOf({ url }: ShellPage): string[] {
  const { protocol, origin } = new URL(url);
  // For `file:` addresses `URL` gives the origin as the text `null`, so both spellings are looked
  // up.
  return protocol === 'file:' ? ['file://', origin] : [origin];
}
