import type { EditTarget, NativeEditChange } from '../../../common/nativeOpen';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import type { NetworkService } from '../../foundation/network/NetworkService';
import { retryLater } from '../../foundation/network/retryLater';
import type { TransferService } from '../service/TransferService';
import type { EditSnapshots } from './EditSnapshots';
import { type EditTasks, isRefused, isSent } from './EditTasks';
import {
  backupToUploadIntent,
  type EditUploadEntry,
  editUploadKey,
  newEntry,
  newestOf,
} from './EditUploadEntry';

const log = createLogger('NativeEdit');

export interface EditSenderNeeds {
  transferService: Pick<TransferService, 'addUpload' | 'retryUpload' | 'removeTask' | 'edits'>;
  network: Pick<NetworkService, 'onStatusChange'>;
  /** Fails as long as the service can't be asked. */
  findFile(target: EditTarget): Promise<unknown>;
  getUploads(): readonly TransferTaskSnapshot[];
  onNotify(text: string, level: 'error' | 'info'): void;
  onStartFailed(failure: { fileId: string; fileName: string; error?: unknown }): void;
}

/** Follows the upload of each edited file from its start to its end, and sends what waits behind it. */
export class EditSender {
  private readonly uploads = new Map<string, EditUploadEntry>();
  /** Copy ids that were given up as long as this account is signed in. */
  private readonly retainedSnapshots = new Set<string>();
  private observedUploads?: readonly TransferTaskSnapshot[];
  /** Tasks whose edit isn't in the cloud, also those that nobody follows any more. */
  private unsent = new Set<string>();
  private isObserving = false;
  private isDisposed = false;

  constructor(
    private readonly needs: EditSenderNeeds,
    private readonly snapshots: EditSnapshots,
    private readonly tasks: EditTasks,
  ) {}

  find(target: EditTarget): EditUploadEntry | undefined {
    return this.uploads.get(editUploadKey(target));
  }

  /** Without those that wait for the service or for their user. */
  get sending(): EditTarget[] {
    return [...this.uploads.values()].filter(({ status }) => status !== 'failed' && status !== 'paused');
  }

  isCurrent(entry: EditUploadEntry): boolean {
    return !this.isDisposed && this.find(entry) === entry;
  }

  isGivenUp({ localCopyId }: NativeEditChange): boolean {
    return this.isDisposed || (localCopyId !== undefined && this.retainedSnapshots.has(localCopyId));
  }

  giveUp(copyId: string | undefined): void {
    if (copyId) this.retainedSnapshots.add(copyId);
  }

  dispose(): void {
    this.isDisposed = true;
    for (const entry of this.uploads.values()) this.clearRetry(entry);
    this.uploads.clear();
  }

  /** Goes on with a task that is there. */
  follow(entry: EditUploadEntry): void {
    this.uploads.set(editUploadKey(entry), entry);
  }

  async startUpload(entry: EditUploadEntry): Promise<void> {
    this.follow(entry);
    let failure: unknown;
    try {
      const canUpload = !entry.localCopyId || (await this.snapshots.canUpload(entry.localCopyId));
      if (!this.isCurrent(entry)) return;
      if (!canUpload) {
        this.drop(entry);
        this.snapshots.release(entry.backupPath);
        this.startPendingUpload(entry);
        return;
      }
      const [task] = await this.needs.transferService.addUpload(backupToUploadIntent(entry));
      entry.taskId = task?.id ?? '';
    } catch (error) {
      failure = error;
    }
    if (!this.isCurrent(entry)) return;
    if (!entry.taskId) {
      this.takeStartFailure(entry, failure);
      return;
    }
    await this.offerPending(entry);
    if (!this.isCurrent(entry)) return;
    this.needs.onNotify(translate('正在上传 {{fileName}}', { fileName: entry.fileName }), 'info');
    this.observeUploads(true);
  }

  /** This save goes to another place than those before, or to another file: it takes their place. */
  replaceMisplaced(backup: NativeEditChange): void {
    this.removeMissed(backup);
    for (const entry of [...this.uploads.values()]) {
      const isOfFile = entry.fileId === backup.fileId || entry.fileId === backup.formerFileId;
      if (!isOfFile || editUploadKey(entry) === editUploadKey(backup)) continue;
      this.drop(entry);
      if (entry.taskId) void this.needs.transferService.removeTask(entry.taskId, 'upload');
      this.snapshots.remove(entry.backupPath);
      if (entry.pendingBackup) this.snapshots.remove(entry.pendingBackup);
    }
  }

  /** An upload that didn't find the file in its old place has failed for good. Its row would go on saying so. */
  private removeMissed({ formerCopyId }: NativeEditChange): void {
    const { getUploads, transferService } = this.needs;
    if (!formerCopyId) return;
    for (const row of getUploads().filter(({ nativeEditFileId }) => nativeEditFileId)) {
      const { id, latestId } = transferService.edits.getNativeEditTaskCopy(row.id) ?? {};
      if ([id, latestId].includes(formerCopyId)) void transferService.removeTask(row.id, 'upload');
    }
  }

  /** A newer save waits behind the one that is on its way. False when the task can't be the one to send it. */
  putBehind(entry: EditUploadEntry, { backupPath, localCopyId }: NativeEditChange): boolean {
    const { edits } = this.needs.transferService;
    const isForTask = entry.taskId && !entry.pendingDetached;
    if (isForTask && !edits.setNativeEditRetryBackup(entry.taskId, backupPath, localCopyId)) return false;
    if (entry.pendingBackup) this.snapshots.remove(entry.pendingBackup);
    entry.pendingBackup = backupPath;
    entry.pendingLocalCopyId = localCopyId;
    return true;
  }

  /** Its row rests until the service can say what is to become of the edit. */
  async retryLatest(entry: EditUploadEntry): Promise<void> {
    this.clearRetry(entry);
    const { taskId } = entry;
    const { backupPath, localCopyId } = newestOf(entry);
    const isWanted = () =>
      this.isCurrent(entry) &&
      entry.status === 'failed' &&
      entry.taskId === taskId &&
      newestOf(entry).backupPath === backupPath;
    if (!isWanted()) return;
    if (!taskId) {
      if (backupPath !== entry.backupPath) this.snapshots.remove(entry.backupPath);
      const { toldBackup, failures } = entry;
      await this.startUpload({ ...newEntry(entry, backupPath, localCopyId), toldBackup, failures });
      return;
    }
    try {
      if (localCopyId && !(await this.snapshots.canUpload(localCopyId))) return;
      await this.needs.findFile(entry);
      const task = this.tasks.find(taskId);
      const isLeft = task?.status === 'failed' && task.localFilePath === entry.backupPath;
      if (!isWanted() || !isLeft || !this.tasks.matchesUploadTarget(task, entry)) return;
      await this.needs.transferService.retryUpload(taskId);
    } catch (error) {
      log.warn('[NativeEdit] retryLatest failed:', error);
      if (isWanted()) this.retryLater(entry);
    }
  }

  /** Once for all changes of a turn. */
  observeSoon(): void {
    if (this.isObserving || this.needs.getUploads() === this.observedUploads) return;
    this.isObserving = true;
    queueMicrotask(() => {
      this.isObserving = false;
      this.observeUploads();
    });
  }

  observeUploads(isForced = false): void {
    const rows = this.needs.getUploads();
    if (this.isDisposed || (!isForced && rows === this.observedUploads)) return;
    this.observedUploads = rows;
    this.removeSent(rows);
    for (const entry of [...this.uploads.values()]) if (entry.taskId) this.observe(entry, rows);
  }

  drop(entry: EditUploadEntry): void {
    this.clearRetry(entry);
    if (this.isCurrent(entry)) this.uploads.delete(editUploadKey(entry));
  }

  notifyError(text: string): void {
    if (!this.isDisposed) this.needs.onNotify(text, 'error');
  }

  private startPendingUpload({ pendingBackup, pendingLocalCopyId, ...entry }: EditUploadEntry): void {
    if (pendingBackup) void this.startUpload(newEntry(entry, pendingBackup, pendingLocalCopyId));
  }

  private takeStartFailure(entry: EditUploadEntry, error: unknown): void {
    const { fileId, fileName } = entry;
    log.error('[NativeEdit] startUpload failed:', error);
    entry.status = 'failed';
    this.tellFailure(entry, waitingText(entry));
    this.needs.onStartFailed({ fileId, fileName, error });
    if (entry.pendingBackup) void this.retryLatest(entry);
    else this.retryLater(entry);
  }

  /** What was saved while the task came to be is what its next try sends. */
  private async offerPending(entry: EditUploadEntry): Promise<void> {
    if (!entry.pendingBackup) return;
    if (await this.snapshots.isOfLostCopy(entry, entry.pendingLocalCopyId)) entry.pendingDetached = true;
    if (!this.isCurrent(entry) || entry.pendingDetached) return;
    const { taskId, pendingBackup, pendingLocalCopyId } = entry;
    const { edits } = this.needs.transferService;
    entry.pendingDetached = !edits.setNativeEditRetryBackup(taskId, pendingBackup, pendingLocalCopyId);
  }

  private retryLater(entry: EditUploadEntry): void {
    this.clearRetry(entry);
    const retry = () => void this.retryLatest(entry);
    entry.stopRetry = retryLater(this.needs.network, entry.failures++, retry);
  }

  private clearRetry(entry: EditUploadEntry): void {
    entry.stopRetry?.();
    entry.stopRetry = undefined;
  }

  /** Whoever cancels an upload may still send it by its row. */
  private removeSent(rows: readonly TransferTaskSnapshot[]): void {
    const sent = rows.filter(row => this.unsent.has(row.id) && isSent(row));
    const unsent = rows.filter(row => row.nativeEditFileId && !isSent(row));
    this.unsent = new Set(unsent.map(({ id }) => id));
    if (sent.length) this.needs.transferService.edits.keepSent();
    for (const { localFilePath } of sent) if (localFilePath) this.snapshots.remove(localFilePath);
  }

  private observe(entry: EditUploadEntry, tasks: readonly TransferTaskSnapshot[]): void {
    const { taskId, backupPath, pendingBackup } = entry;
    const own = tasks.find(({ id }) => id === taskId);
    if (own) {
      const isSame = own.localFilePath === backupPath && this.tasks.matchesUploadTarget(own, entry);
      if (isSame) this.takeStatus(entry, own);
      else this.drop(entry);
      return;
    }
    // A task that is tried again has a new id.
    const successor = tasks.find(
      task =>
        task.localFilePath &&
        [backupPath, pendingBackup].includes(task.localFilePath) &&
        this.tasks.matchesUploadTarget(task, entry, pendingBackup),
    );
    if (!successor) {
      this.dismissEntry(entry);
      return;
    }
    this.followRetried(entry, successor);
    this.takeStatus(entry, successor);
  }

  private followRetried(entry: EditUploadEntry, task: TransferTaskSnapshot): void {
    this.clearRetry(entry);
    entry.taskId = task.id;
    if (task.localFilePath === entry.pendingBackup) {
      if (entry.status === 'failed') this.snapshots.remove(entry.backupPath);
      Object.assign(entry, newestOf(entry));
      entry.pendingBackup = undefined;
      entry.pendingLocalCopyId = undefined;
    }
    entry.status = undefined;
  }

  private takeStatus(entry: EditUploadEntry, task: TransferTaskSnapshot): void {
    const { status, errorReason } = task;
    if (status === entry.status) return;
    entry.status = status;
    if (status !== 'failed') this.clearRetry(entry);
    if (isSent(task)) {
      this.drop(entry);
      this.startPendingUpload(entry);
    } else if (status === 'canceled') this.dismissEntry(entry);
    else if (status === 'failed') {
      if (entry.pendingDetached) this.dismissEntry(entry);
      else if (errorReason === 'native_edit_target_changed') void this.retireTargetChangedEntry(entry);
      else if (isRefused(task)) this.takeRefusal(entry);
      else {
        this.tellFailure(entry, waitingText(entry));
        this.retryLater(entry);
      }
    }
  }

  /** It is tried again once by itself. */
  private takeRefusal(entry: EditUploadEntry): void {
    const { backupPath } = newestOf(entry);
    this.tellFailure(entry, retryableText(entry));
    if (entry.refusedBackup !== backupPath) this.retryLater(entry);
    entry.refusedBackup = backupPath;
  }

  /** Its user wants the upload no more. What was saved stays: it is there when the file is opened again. */
  private dismissEntry(entry: EditUploadEntry): void {
    this.drop(entry);
    this.snapshots.release(entry.backupPath);
    if (entry.pendingDetached) this.startPendingUpload(entry);
    else if (entry.pendingBackup) this.snapshots.release(entry.pendingBackup);
  }

  private async retireTargetChangedEntry(entry: EditUploadEntry): Promise<void> {
    const { backupPath, localCopyId, pendingBackup, pendingLocalCopyId } = entry;
    this.drop(entry);
    this.giveUp(localCopyId);
    this.giveUp(pendingLocalCopyId);
    const retained = pendingLocalCopyId ?? localCopyId;
    if (retained && (await this.snapshots.retain(retained))) {
      // The host hands it over once more when its user tries it again.
      this.retainedSnapshots.delete(retained);
      if (pendingLocalCopyId) this.snapshots.release(backupPath);
      this.notifyError(targetChangedText());
      return;
    }
    if (pendingBackup) this.snapshots.release(pendingBackup);
    this.snapshots.release(backupPath);
    this.notifyError(translate('本次修改不会同步到云端：文件已被移动、重命名或删除'));
  }

  private tellFailure(entry: EditUploadEntry, text: string): void {
    const { backupPath } = newestOf(entry);
    if (entry.toldBackup !== backupPath) this.notifyError(text);
    entry.toldBackup = backupPath;
  }
}

const waitingText = ({ fileName }: EditTarget) =>
  translate('{{fileName}} 暂时无法上传，稍后会自动重试', { fileName });

const retryableText = ({ fileName }: EditTarget) =>
  translate('{{fileName}} 上传失败，可在传输列表重试', { fileName });

const targetChangedText = () => translate('云端文件已变化，请在「传输 → 上传」中定位本地编辑副本');
