import { setTimeout as wait } from 'node:timers/promises';
import type { NativeEditChange, NativeOpenStatus } from '../../common/nativeOpen';
import { createMainLogger } from '../log/logger';
import type { AccountEdits, EditStorage } from './EditStorage';
import { diskErrorCode, statusWords } from './OpenFailure';
import { fileVersionOf, probeFileStat } from './records/fileVersion';
import type { OpenCopy, WorkCopy } from './WorkCopy';

const log = createMainLogger('native-open');

const retryDelays = [3000, 10_000, 30_000];

interface SavedEditsNeeds {
  storage: EditStorage;
  edits: AccountEdits;
  /** The copy was retired, or should have been: nothing of it is sent. */
  isInactiveCopy(uuid: string): boolean;
  /** Somebody has saved in such a copy. Never fails. */
  onOutdatedSaved(copy: WorkCopy): Promise<void>;
  onStatus(status: NativeOpenStatus): void;
  onFileChanged(change: NativeEditChange): void;
}

/** Freezes what editors save, and hands it to the page that uploads it: file by file, of those that wait the newest. */
export class SavedEdits {
  private readonly queues = new Map<string, { next?: OpenCopy; end?: Promise<void> }>();

  constructor(
    private readonly needs: SavedEditsNeeds,
    private readonly delays = retryDelays,
  ) {}

  isBusy(fileId: string): boolean {
    return this.queues.has(fileId);
  }

  queueFileChanged(open: OpenCopy): void {
    const { fileId } = open.copy;
    const waiting = this.queues.get(fileId);
    if (waiting) {
      waiting.next = open;
      return;
    }
    const queue: { next?: OpenCopy; end?: Promise<void> } = { next: open };
    this.queues.set(fileId, queue);
    queue.end = this.drain(fileId, queue);
  }

  /** Ends when nothing waits any more that was there now, of these files or of all. */
  async settle(fileIds?: ReadonlySet<string>): Promise<void> {
    const meant = [...this.queues].filter(([fileId]) => fileIds?.has(fileId) ?? true);
    await Promise.all(meant.map(([, { end }]) => end));
  }

  private async drain(fileId: string, queue: { next?: OpenCopy }): Promise<void> {
    try {
      for (let open = queue.next; open; open = queue.next) {
        queue.next = undefined;
        for (const delay of [...this.delays, undefined]) {
          if (open.isOver || (await this.handleFileChanged(open, delay === undefined)) || queue.next) break;
          await wait(delay, undefined, { ref: false });
          if (queue.next) break;
        }
      }
    } finally {
      // In the same turn in which nothing more was found: a change that comes later begins a new queue.
      this.queues.delete(fileId);
    }
  }

  /** False when it has to be tried again; the person hears only of the `final` failure. */
  private async handleFileChanged(open: OpenCopy, final: boolean): Promise<boolean> {
    const { copy } = open;
    const { edits, isInactiveCopy, onOutdatedSaved, onStatus, onFileChanged } = this.needs;
    const { fileId, fileName, uuid } = copy;
    if (isInactiveCopy(uuid)) {
      await onOutdatedSaved(copy);
      return true;
    }
    try {
      if (await this.isUnchanged(open)) {
        log.debug(`[native-open] skipped unchanged file content on stat change: fileId=${fileId}`);
        return true;
      }
      const { change, version, sha1 } = await edits.backups.freeze(uuid, copy);
      open.lastSynced = { sha1, size: version.size };
      if (isInactiveCopy(uuid)) {
        if (edits.sessions.read(uuid)?.retiredAt) await edits.backups.cleanup(change.backupPath, true);
        await onOutdatedSaved(copy);
        return true;
      }
      onStatus({ fileId, status: 'uploading', fileName });
      onFileChanged({ ...change, formerCopyId: copy.formerCopyId });
      return true;
    } catch (error) {
      if (isInactiveCopy(uuid)) return true;
      log.error(`[native-open] freeze backup failed: fileId=${fileId}, final=${final}, error=${error}`);
      if (final) {
        onStatus({
          fileId,
          fileName,
          status: 'error',
          ...statusWords('edit/not-kept'),
          errorCode: diskErrorCode(error, 'upload'),
        });
      }
      return false;
    }
  }

  /** Saved again, with what the cloud has or is about to get. */
  private async isUnchanged({ copy, lastSynced }: OpenCopy): Promise<boolean> {
    const { storage, edits } = this.needs;
    const { sessions, backups } = edits;
    const stat = await probeFileStat(copy.localPath);
    const record = sessions.read(copy.uuid);
    const synced = lastSynced ?? { sha1: record?.baselineSha1?.toLowerCase(), size: record?.version?.size };
    if (!stat || !synced.sha1 || stat.size !== (synced.size ?? stat.size)) return false;
    const sha1 = await storage.sha1OfFile(copy.localPath).catch(() => undefined);
    if (sha1 !== synced.sha1 || backups.hasReleasedEdit(copy.uuid)) return false;
    sessions.note(copy.uuid, { version: fileVersionOf(stat) });
    return true;
  }
}
