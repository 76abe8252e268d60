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

/** Removes copies that nobody needs any more, once a sign-in. */
export class EditReclamation {
  /** The sign-in that has had it. */
  private reclaimed?: number;

  constructor(private readonly needs: ReclamationNeeds) {}

  /** Around the recovery of unsent edits, for the page whose transfer lists are those that are kept. */
  hooksFor(page: ShellPage, { context, savedAt, isCurrent }: NativeEditAccess): RecoveryHooks {
    const { uid, edits } = context;
    const isAllowed = () =>
      isCurrent() && this.reclaimed !== savedAt && this.needs.recovery.isBusinessOwner(page);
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
        if (!storage.transferLists.mergeObservedEditReferences(uid, references)) return;
        await reclaimEditCopies(storage, {
          uid,
          references,
          beforeRecovery,
          isCurrent: isAllowed,
          isWorkActive: (uuid, fileId) =>
            context.manager?.hasOpenWorkDirectory(uuid) ||
            (fileId !== undefined && context.manager?.hasActiveEdit(fileId)) ||
            false,
          onWorkRemoved: uuid => context.manager?.forgetReclaimedWorkDirectory(uuid),
          onError: code => log.warn('edit copy reclamation skipped', { code }),
        });
        if (isAllowed()) this.reclaimed = savedAt;
      },
    };
  }
}

function snapshotEditSessions(sessions: EditSessionStore): Map<string, EditSessionRecord> {
  if (isGenuineEditFolder(sessions.rootDir)) return sessions.reclaimRecords();
  if (!lstatSync(sessions.rootDir, { throwIfNoEntry: false })) return new Map();
  throw new Error('Invalid edit session root');
}

/** Pages have called the origin of files by either name. */
function originsOf({ url }: ShellPage): string[] {
  const { protocol, origin } = new URL(url);
  return protocol === 'file:' ? ['file://', origin] : [origin];
}
