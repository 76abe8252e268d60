import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { translate } from '../../foundation/i18n/i18n';
import type { NameQuestions } from '../conflicts/NameQuestions';
import type { DownloadTaskInput, TransferDirection, UploadIntent } from '../model/records';
import type {
  OfflineBtSubmission,
  OfflineLinkParseResult,
  OfflineTorrentInfo,
} from '../offline/offlineRecords';
import type { TransferServiceDeps } from '../serviceDeps';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { SentFiles } from '../upload/CheckedUploads';
import type { EditUploads } from '../upload/EditUploads';
import { type UploadWay, uploadsUnderWay } from '../upload/uploadsUnderWay';
import { joinTransfers } from './joinTransfers';
import type { Parallelism } from './Parallelism';
import type { TransferRecovery } from './TransferRecovery';

export const transferServiceToken = createServiceToken<TransferService>('TransferService');

/** All uploads and downloads of the signed-in account. What it does lies in its parts; here stands what others call. */
export class TransferService {
  private readonly parts: ReturnType<typeof joinTransfers>;

  constructor(deps: TransferServiceDeps) {
    this.parts = joinTransfers(deps);
  }

  /** How tasks fare, over all their pauses and new tries. */
  get attempts(): Pick<TransferAttemptTracker, 'follow' | 'journeyOf'> {
    return this.parts.tracker;
  }

  /** How many may run at once, as settings and engines have it. */
  get parallelism(): Parallelism {
    return this.parts.parallelism;
  }

  /** What people are asked before they upload. */
  get nameQuestions(): NameQuestions {
    return this.parts.questions;
  }

  /** What an earlier run has left. */
  get recovery(): TransferRecovery {
    return this.parts.recovery;
  }

  /** For whoever sends edited copies back. */
  get edits(): EditUploads {
    return this.parts.edits;
  }

  get underWay(): UploadWay[] {
    return uploadsUnderWay(this.parts);
  }

  addUpload(intent: UploadIntent): Promise<TransferTaskSnapshot[]> {
    return this.parts.intake.take(intent);
  }

  /** Asks first about names that are taken. */
  addCheckedUpload(intent: UploadIntent & { filePaths: string[] }): Promise<SentFiles[]> {
    return this.parts.checked.take(intent);
  }

  /** For files and folders that lie in the safe box now: the list names nothing that was uploaded there. */
  maskUploads(keys: string[]): void {
    this.parts.frames.sweepDoneTasks(true);
    const { core, offline } = this.parts;
    core.dispatch(transferActions.uploadsMasked({ keys, targetPath: translate('保险箱') }));
    if (core.getTransferStateView().offline.length) offline.load().catch(() => {}); // asked for anew when the list is shown
  }

  /** At once, and not in the order of the others. Its row is there before anybody hears of the start. */
  async addDownload(input: DownloadStartInput): Promise<TransferTaskSnapshot> {
    const snapshot = await this.parts.downloads.start(input);
    this.parts.core.showSteps();
    return snapshot;
  }

  /** The same, and nobody is told on the desktop when it ends. */
  addQuietDownload(input: DownloadStartInput): Promise<TransferTaskSnapshot> {
    this.parts.notices.leaveOut(input.taskId);
    return this.addDownload(input);
  }

  scheduleDownload(inputs: DownloadTaskInput | DownloadTaskInput[]): void {
    this.parts.downloadIntake.scheduleDownload(inputs);
  }

  scheduleDownloadSelection(items: DownloadTaskInput['item'][]): Promise<boolean | undefined> {
    return this.parts.downloadIntake.scheduleDownloadSelection(items);
  }

  pause(taskId: string, direction: TransferDirection): Promise<void> {
    return this.parts.controls.pause(taskId, direction);
  }

  resume(taskId: string, direction: TransferDirection): Promise<void> {
    return this.parts.controls.resume(taskId, direction);
  }

  /** A download, with all that lies in its folder. */
  cancel(taskId: string): Promise<void> {
    return this.parts.controls.cancelDownloads([taskId]);
  }

  cancelUpload(taskId: string): Promise<void> {
    return this.parts.controls.cancelUpload(taskId);
  }

  removeTask(taskId: string, direction: TransferDirection, seenAs?: TransferTaskStatus): Promise<void> {
    return this.parts.controls.removeTask(taskId, direction, seenAs);
  }

  retryUpload(taskId: string): Promise<TransferTaskSnapshot[]> {
    return this.parts.uploadRetries.retryUpload(taskId);
  }

  retryDownload(taskId: string): Promise<void> {
    return this.parts.downloadRetries.retryDownload(taskId);
  }

  startAll(direction?: TransferDirection): Promise<void> {
    return this.parts.bulk.startAll(direction);
  }

  pauseAll(direction?: TransferDirection): Promise<void> {
    return this.parts.bulk.pauseAll(direction);
  }

  pauseForReload(): Promise<void> {
    return this.parts.bulk.pauseForReload();
  }

  cancelAll(direction?: TransferDirection): Promise<void> {
    return this.parts.bulk.cancelAll(direction);
  }

  startSelected(ids: readonly string[]): Promise<void> {
    return this.parts.bulk.startSelected(ids);
  }

  pauseSelected(ids: readonly string[]): Promise<void> {
    return this.parts.bulk.pauseSelected(ids);
  }

  cancelSelected(ids: readonly string[]): Promise<void> {
    return this.parts.bulk.cancelSelected(ids);
  }

  clearSelected(ids: readonly string[]): void {
    this.parts.clearing.clearSelected(ids);
  }

  retryAllFailed(direction?: TransferDirection): Promise<void> {
    return this.parts.bulk.retryAllFailed(direction);
  }

  clearAllFailed(): void {
    this.parts.clearing.clearAllFailed();
  }

  clearAllCompleted(): void {
    this.parts.clearing.clearAllCompleted();
  }

  parseOfflineTorrent(localPath: string): Promise<OfflineTorrentInfo & { name: string }> {
    return this.parts.offline.parseTorrent(localPath);
  }

  parseOfflineUrl(url: string): Promise<OfflineLinkParseResult> {
    return this.parts.offline.parseUrl(url);
  }

  submitOfflineBtTask(submission: OfflineBtSubmission): Promise<void> {
    return this.parts.offline.submit(submission);
  }

  loadOfflineTasks(): Promise<TransferTaskSnapshot[]> {
    return this.parts.offline.load();
  }

  removeOfflineTask(taskId: string): Promise<void> {
    return this.parts.offline.remove(taskId);
  }

  startOfflinePolling(): void {
    this.parts.offline.startPolling();
  }

  stopOfflinePolling(): void {
    this.parts.offline.stopPolling();
  }

  /** What was taken and has no row yet, as rows for the next run. */
  noteUnlisted(): TransferTaskSnapshot[] {
    return [...this.parts.intake.noteUnread(), ...this.parts.emptyFolders.noteUnmade()];
  }

  /** What was held back is shown, so that it is kept with the others. */
  prepareUnload(): void {
    this.parts.bulk.finishPauseForReload();
    this.parts.core.showSteps();
    this.parts.frames.showDeferred();
  }

  /** Ends with the account. The lists stay as they were kept, and the host goes on with what runs. */
  dispose(): void {
    this.parts.dispose();
  }
}
