import type { EditTarget, NativeEditChange } from '../../../common/nativeOpen';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import { retryLater } from '../../foundation/network/retryLater';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { failureTextOf } from '../model/failures';
import { EditSender, type EditSenderNeeds } from './EditSender';
import { EditSnapshots } from './EditSnapshots';
import { EditTasks, hasLostFolder, isSent } from './EditTasks';
import { backupToUploadIntent, type EditUploadEntry, newEntry } from './EditUploadEntry';

const log = createLogger('NativeEdit');

export interface NativeEditUploaderNeeds extends EditSenderNeeds {
  platform: Pick<PlatformAdapter, 'nativeOpen'>;
  subscribeUploads(listener: () => void): () => void;
}

/**
 * Takes what people save in local applications, and sends it back to the cloud. Of each file one edit is on its way; the
 * newest that was saved meanwhile waits behind it and takes the place of those before. No edit is given up that isn't in
 * the cloud: it stays on the disk, and the next save, try or start sends it.
 */
export class NativeEditBackupUploader {
  private readonly snapshots: EditSnapshots;
  private readonly tasks: EditTasks;
  private readonly sender: EditSender;
  private readonly unsubscribe: (() => void)[];
  private recovery?: Promise<void>;
  private stopRecovery = () => {};
  private isDisposed = false;
  private accepting: Promise<void> = Promise.resolve();

  constructor(private readonly needs: NativeEditUploaderNeeds) {
    const { nativeOpen } = needs.platform;
    this.snapshots = new EditSnapshots(nativeOpen);
    this.tasks = new EditTasks({ edits: needs.transferService.edits, getUploads: needs.getUploads });
    this.sender = new EditSender(needs, this.snapshots, this.tasks);
    this.unsubscribe = [needs.subscribeUploads(() => this.sender.observeSoon())];
    this.unsubscribe.push(
      nativeOpen.onFileChanged(backup => void this.handleFileChanged(backup)),
      nativeOpen.onStatus(({ status, error = '', failure }) => {
        const text = failureTextOf({ errorMessage: error, failure });
        if (status === 'error' && text) this.sender.notifyError(text);
      }),
    );
  }

  /** Sends the saved edits that an earlier run hasn't sent. */
  recoverPendingBackups(): Promise<void> {
    this.recovery ??= this.restoreBackups();
    return this.recovery;
  }

  /** Whatever was saved up to now is on its way when this ends, in these files or in all. */
  async settle(fileIds?: string[]): Promise<void> {
    await this.needs.platform.nativeOpen.settleSaves(fileIds);
    await this.recovery;
    await this.accepting;
  }

  /** The files of saves that are on their way, and of those behind them. */
  get sending(): EditTarget[] {
    return this.sender.sending;
  }

  dispose(): void {
    this.isDisposed = true;
    for (const stop of this.unsubscribe) stop();
    this.stopRecovery();
    this.sender.dispose();
  }

  private async handleFileChanged(backup: NativeEditChange): Promise<void> {
    await this.recovery;
    await this.accept(backup).catch(error => log.error('[NativeEdit] acceptBackup failed:', error));
  }

  private async restoreBackups(failures = 0): Promise<void> {
    try {
      const backups = await this.snapshots.listPending();
      await Promise.all(backups.map(backup => this.accept(backup, true)));
    } catch (error) {
      log.warn('[NativeEdit] restoreBackups failed:', error);
      if (this.isDisposed) return;
      this.stopRecovery = retryLater(this.needs.network, failures, () => {
        this.stopRecovery();
        this.recovery = this.restoreBackups(failures + 1);
      });
    }
  }

  /** One after the other: an older save never comes after a newer one. */
  private accept(backup: NativeEditChange, isRestored = false): Promise<void> {
    const accepted = this.accepting.then(() => this.acceptBackup(backup, isRestored));
    this.accepting = accepted.catch(() => {}); // told to whoever waits for it
    return accepted;
  }

  private async acceptBackup(backup: NativeEditChange, isRestored: boolean): Promise<void> {
    const { sender } = this;
    if (sender.isGivenUp(backup)) return;
    sender.observeUploads();
    sender.replaceMisplaced(backup);
    const entry = sender.find(backup) ?? (await this.adoptTask(backup, isRestored));
    if (!entry || sender.isGivenUp(backup)) return;
    if ([entry.backupPath, entry.pendingBackup].includes(backup.backupPath)) {
      if (isRestored) this.goOn(entry, backup);
      return;
    }
    const isForTask = entry.taskId && !entry.pendingDetached;
    const isLost = isForTask && (await this.snapshots.isOfLostCopy(entry, backup.localCopyId));
    if (sender.isGivenUp(backup)) return;
    sender.observeUploads();
    if (!sender.isCurrent(entry)) await this.acceptBackup(backup, isRestored);
    else if (isLost || !sender.putBehind(entry, backup)) this.sendByItself(entry, backup);
    else if (entry.status === 'failed') void sender.retryLatest(entry);
  }

  /** An earlier run may have left a task for the file. Without one a new upload starts, and nothing is answered. */
  private async adoptTask(
    backup: NativeEditChange,
    isRestored: boolean,
  ): Promise<EditUploadEntry | undefined> {
    const ended = isRestored ? this.tasks.endedOf(backup) : undefined;
    if (ended) {
      if (isSent(ended)) this.snapshots.remove(backup.backupPath);
      else this.snapshots.release(backup.backupPath);
      return undefined;
    }
    const task = await this.findTask(backup);
    if (this.sender.isGivenUp(backup)) return undefined;
    if (!task) {
      void this.sender.startUpload(newEntry(backup, backup.backupPath, backup.localCopyId));
      return undefined;
    }
    const { id: taskId, localFilePath = '', nativeEditLocalCopyId, status } = task;
    const entry = { ...newEntry(backup, localFilePath, nativeEditLocalCopyId), taskId, status };
    this.sender.follow(entry);
    return entry;
  }

  /**
   * The newest task that can still send this file's edits. Older ones, and those that were canceled, must not do so any
   * more: this save takes their place.
   */
  private async findTask(backup: NativeEditChange): Promise<TransferTaskSnapshot | undefined> {
    const usable = new Set<string>();
    for (const { id, nativeEditLocalCopyId: localCopyId } of this.tasks.unsentOf(backup))
      if (!(await this.snapshots.isOfLostCopy({ localCopyId }, backup.localCopyId))) usable.add(id);
    const tasks = this.tasks.unsentOf(backup).filter(({ id }) => usable.has(id));
    const newest = tasks.findLast(({ status }) => status !== 'canceled');
    for (const task of tasks) if (task !== newest) this.needs.transferService.removeTask(task.id, 'upload');
    return newest;
  }

  /** An earlier run has left this edit with its task. */
  private goOn(entry: EditUploadEntry, backup: NativeEditChange): void {
    const { edits } = this.needs.transferService;
    const isOfTask = entry.taskId && backup.backupPath === entry.backupPath;
    if (isOfTask && edits.matchesNativeEditUploadTarget(entry.taskId, entry) === undefined)
      edits.restoreNativeEditUploadContext(entry.taskId, backupToUploadIntent(backup));
    // Without its folder the edit waits for 重试 or the next save: each start would fail, and say so.
    const isResting = hasLostFolder(this.tasks.find(entry.taskId));
    if (entry.status === 'failed' && !isResting) void this.sender.retryLatest(entry);
  }

  /** The task that is there can't send this edit. */
  private sendByItself(entry: EditUploadEntry, backup: NativeEditChange): void {
    if (entry.status !== 'failed' && entry.status !== 'paused') {
      entry.pendingDetached = true;
      this.sender.putBehind(entry, backup);
      return;
    }
    this.sender.drop(entry);
    if (entry.pendingBackup) this.snapshots.remove(entry.pendingBackup);
    this.snapshots.release(entry.backupPath);
    void this.sender.startUpload(newEntry(backup, backup.backupPath, backup.localCopyId));
  }
}
