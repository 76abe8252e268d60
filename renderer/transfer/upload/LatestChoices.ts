import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { Gathered } from '../Gathered';
import { TransferError } from '../model/errors';
import type { SeenFile, UploadContext } from '../model/records';
import type { RowFollower, TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { CloudFolders } from './CloudFolders';
import type { UploadContexts } from './UploadContexts';
import { isForSafeBox, uploadFileNameOf } from './uploadNames';

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  contexts: UploadContexts;
  folders: CloudFolders;
  tracker: TransferAttemptTracker;
}

const outdated = 'upload_outdated';
/** Of an upload whose file to replace is no longer there. */
export const replacedGone = 'upload_replaced_gone';
const messageOfOutdated = () => translate('已被较新的上传取代');

export interface UploadWay {
  /** The chosen one, and those below it as far as they have been made. */
  folders: string[];
  /** The name of the file there whose place it takes. */
  replaced?: string;
}

/** Edits look for themselves what they replace. */
const replaces = ({ input }: UploadContext): boolean =>
  input.fileExistOption === 1 && !input.nativeEditFileId;

/** Where nothing was, the place tells. */
const stateOf = ({ key, version = 0 }: SeenFile, pdirKey: string, name: string) =>
  key ? `${key} ${version}` : `${pdirKey}/${name}`;

/** Something newer lies in its place. */
export const outdatedUpload = (message = messageOfOutdated()) =>
  new TransferError({ code: 'transfer/upload_failed', message, errorReason: outdated });

/** A newer upload has taken its place. Only whoever wants this very one tries it again. */
export const isOutdated = ({ errorReason }: TransferTaskSnapshot): boolean => errorReason === outdated;

/** Of uploads that replace the same file the one that was chosen last stays, whichever comes through first. */
export class LatestChoices implements RowFollower {
  /** By place, when the upload was chosen that lies there. */
  private readonly there = new Map<string, number>();
  private readonly arrived = new Gathered(uploads => this.endOlder(uploads));

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  completed(snapshot: TransferTaskSnapshot): void {
    if (this.needs.contexts.get(snapshot.id)?.input.fileExistOption === 1) this.arrived.add(snapshot);
  }

  replaced(): void {
    this.clear();
  }

  clear(): void {
    this.arrived.clear();
    this.there.clear();
  }

  /** Fails when a newer upload lies in its place. */
  assertLatest(taskId: string, pdirKey: string): void {
    this.arrived.flush();
    const context = this.needs.contexts.get(taskId);
    if (context && (context.newerIn?.includes(pdirKey) || this.isOlder(context, pdirKey)))
      throw outdatedUpload();
  }

  /** Its row has said what lies in its place, and somebody wants it nevertheless. */
  chooseAgain(taskId: string): void {
    const { core, contexts } = this.needs;
    const context = contexts.get(taskId);
    const row = core.rowOf(taskId, 'upload');
    const isGone = row?.errorReason === replacedGone;
    if (!context || !row || !(isGone || isOutdated(row))) return;
    const { newerIn, replacing, ...others } = context;
    const input = { ...context.input, chosenAt: Date.now() };
    // Others may have put a file there since its row has said that it becomes a new one.
    if (isGone) input.fileExistOption = 2;
    contexts.keep(taskId, { ...others, input });
  }

  /** Where uploads under way lead. Edits know that themselves. */
  get underWay(): UploadWay[] {
    const { core, contexts, folders } = this.needs;
    const rows = core.getTransferStateView()?.uploads ?? [];
    return rows.flatMap(({ id, status }) => {
      const context = contexts.get(id);
      const isUnderWay = status !== 'paused' && !isTerminalTransferStatus(status);
      if (!context || !isUnderWay || context.input.nativeEditFileId || isForSafeBox(context.input)) return [];
      const way = { folders: folders.wayOf(context) };
      return [replaces(context) ? { ...way, replaced: this.nameOf(context) } : way];
    });
  }

  private endOlder(uploads: TransferTaskSnapshot[]): void {
    const { core, contexts, folders, platform, tracker } = this.needs;
    let newest = 0;
    let oldest = Infinity;
    const made = new Map<string, SeenFile>();
    const arrivals = new Map<string, { folder: string; chosenAt: number }[]>();
    for (const { id, targetDirKey = '', targetFileId: key } of uploads) {
      const context = contexts.get(id);
      if (!context) continue;
      const { chosenAt = 0 } = context.input;
      newest = Math.max(newest, chosenAt);
      oldest = Math.min(oldest, chosenAt);
      const name = this.nameOf(context);
      const { replacing } = context;
      if (replacing && key)
        made.set(stateOf(replacing, targetDirKey, name), { key, version: (replacing.version ?? 0) + 1 });
      if (targetDirKey)
        arrivals.set(name, [...(arrivals.get(name) ?? []), { folder: targetDirKey, chosenAt }]);
      for (const place of this.placesOf(context, targetDirKey))
        this.there.set(place, Math.max(chosenAt, this.there.get(place) ?? 0));
    }
    this.replaceMade(made, oldest);
    const older = new Set<string>();
    for (const [id, context] of contexts.entries()) {
      const { chosenAt: chosen = 0 } = context.input;
      // Of a folder with thousands of files, each is as new as the others.
      if (chosen >= newest || !replaces(context)) continue;
      const pdirKey = folders.knownTarget(context)?.pdirKey;
      if (this.isOlder(context, pdirKey)) older.add(id);
      else if (!pdirKey) {
        const newer = (arrivals.get(this.nameOf(context)) ?? []).filter(({ chosenAt }) => chosenAt > chosen);
        const newerIn = [...(context.newerIn ?? []), ...newer.map(({ folder }) => folder)];
        if (newer.length) contexts.keep(id, { ...context, newerIn });
      }
    }
    if (!older.size) return;
    const rows = core.getTransferStateView()?.uploads ?? [];
    const isUnfinished = ({ status }: TransferTaskSnapshot) =>
      status === 'failed' || !isTerminalTransferStatus(status);
    const ended = rows.filter(row => older.has(row.id) && isUnfinished(row) && !isOutdated(row));
    if (!ended.length) return;
    for (const { id } of ended) {
      tracker.settleCancelled(id, 'cancel_upload');
      core.pausedTasks.delete(id);
      core.release(id);
      void platform.upload.pause(id).catch(() => {}); // the service has withdrawn its grant
    }
    const about = { status: 'failed', errorMessage: messageOfOutdated(), errorReason: outdated } as const;
    core.dispatch(transferActions.tasksUpserted(ended.map(row => ({ ...row, ...about }))));
  }

  /** Whoever has chosen a newer upload for the same file wants it in place of the older one. */
  private replaceMade(made: ReadonlyMap<string, SeenFile>, oldest: number): void {
    const { contexts, folders } = this.needs;
    for (const [id, context] of contexts.entries()) {
      const { replacing, input } = context;
      if (!replacing || (input.chosenAt ?? 0) <= oldest) continue;
      const pdirKey = folders.knownTarget(context)?.pdirKey ?? '';
      const next = made.get(stateOf(replacing, pdirKey, this.nameOf(context)));
      if (next) contexts.keep(id, { ...context, replacing: next });
    }
  }

  private isOlder(context: UploadContext, pdirKey?: string): boolean {
    const { chosenAt = 0 } = context.input;
    return (
      replaces(context) &&
      this.placesOf(context, pdirKey).some(place => (this.there.get(place) ?? 0) > chosenAt)
    );
  }

  private nameOf({ input, filePath }: UploadContext): string {
    return uploadFileNameOf(input, filePath, this.needs.core.usesWindowsPaths());
  }

  /** The way that was chosen, and the folder that it has led to: several ways lead to one folder. */
  private placesOf(context: UploadContext, pdirKey?: string): string[] {
    const { input, relDir = '' } = context;
    const name = this.nameOf(context);
    const chosen = `${input.pdirKey}/${relDir}/${name}`;
    return pdirKey ? [chosen, `${pdirKey}//${name}`] : [chosen];
  }
}
