import { channels } from '../../../bridge/channels';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { installTransferPerfReporter, TransferPerfReporter } from '../../telemetry/perfReporter';
import { DownloadHandOff } from '../download/DownloadHandOff';
import { DownloadIntake } from '../download/DownloadIntake';
import { DownloadReports } from '../download/DownloadReports';
import { DownloadRetries } from '../download/DownloadRetries';
import { DownloadScheduler } from '../download/DownloadScheduler';
import { DownloadWaits } from '../download/DownloadWaits';
import { ResumeProgress } from '../download/ResumeProgress';
import type {
  ConflictCheckResult,
  DownloadTaskInput,
  TransferDirection,
  UploadIntent,
} from '../model/records';
import { OfflineDownloads } from '../offline/OfflineDownloads';
import type {
  OfflineBtSubmission,
  OfflineLinkParseResult,
  OfflineTorrentInfo,
} from '../offline/offlineRecords';
import type { TransferParts, TransferServiceDeps } from '../parts';
import { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { CloudFolders } from '../upload/CloudFolders';
import { EditUploads } from '../upload/EditUploads';
import { EmptyFolders } from '../upload/EmptyFolders';
import { UploadIntake } from '../upload/UploadIntake';
import { UploadReports } from '../upload/UploadReports';
import { UploadRequeue } from '../upload/UploadRequeue';
import { UploadRetries } from '../upload/UploadRetries';
import { UploadScheduler } from '../upload/UploadScheduler';
import { UploadSteps } from '../upload/UploadSteps';
import { BatchNotices } from './BatchNotices';
import { BulkOperations } from './BulkOperations';
import { CompletionFrames } from './CompletionFrames';
import { Parallelism } from './Parallelism';
import { SchedulerEvents } from './SchedulerEvents';
import { TaskControls } from './TaskControls';
import { TransferCore } from './TransferCore';
import { TransferRecovery } from './TransferRecovery';

export const transferServiceToken = createServiceToken<TransferService>('TransferService');

/** All uploads and downloads of the signed-in account. What it does lies in its parts; here stands what others call. */
export class TransferService {
  private readonly parts: TransferParts;
  private readonly core: TransferCore;
  private readonly uninstallPerf: () => void;

  constructor(deps: TransferServiceDeps) {
    const { platform, schedulerDeps, schedulerOptions = {} } = deps;
    const perf = new TransferPerfReporter({
      send: reports => platform.ipc.send(channels.transfer.perf, reports),
    });
    this.uninstallPerf = installTransferPerfReporter(perf);
    const parts = { deps, perf, tracker: new TransferAttemptTracker(deps) } as TransferParts;
    this.parts = parts;
    // They find each other in the record, once all are made.
    parts.frames = new CompletionFrames(parts);
    parts.notices = new BatchNotices(parts);
    parts.progress = new ResumeProgress(parts);
    parts.downloads = new DownloadHandOff(parts);
    parts.downloadWaits = new DownloadWaits(parts);
    parts.downloadReports = new DownloadReports(parts);
    parts.downloadIntake = new DownloadIntake(parts);
    parts.downloadRetries = new DownloadRetries(parts);
    parts.intake = new UploadIntake(parts);
    parts.emptyFolders = new EmptyFolders(parts);
    parts.folders = new CloudFolders(parts);
    parts.requeue = new UploadRequeue(parts);
    parts.uploads = new UploadSteps(parts);
    parts.uploadRetries = new UploadRetries(parts);
    parts.uploadReports = new UploadReports(parts);
    parts.edits = new EditUploads(parts);
    parts.offline = new OfflineDownloads(parts);
    parts.controls = new TaskControls(parts);
    parts.bulk = new BulkOperations(parts);
    parts.recovery = new TransferRecovery(parts);
    this.core = new TransferCore(parts);
    parts.core = this.core;
    const events = new SchedulerEvents(parts);
    if (schedulerDeps)
      parts.scheduler = new DownloadScheduler(schedulerOptions, {
        ...schedulerDeps,
        ...events.forDownloads(),
      });
    const uploadOptions = deps.uploadSchedulerOptions ?? { maxPrepare: 4, maxUpload: 2 };
    parts.uploadScheduler = new UploadScheduler(uploadOptions, events.forUploads());
    parts.parallelism = new Parallelism(parts);
  }

  addUpload(intent: UploadIntent): Promise<TransferTaskSnapshot[]> {
    return this.parts.intake.addUpload(intent);
  }

  checkUploadConflicts(dirKey: string, names: string[]): Promise<ConflictCheckResult> {
    return this.parts.intake.checkUploadConflicts(dirKey, names);
  }

  getUploadSnapshotsByIds(taskIds: readonly string[]): TransferTaskSnapshot[] {
    const wanted = new Set(taskIds);
    return (this.core.getTransferStateView()?.uploads ?? []).filter(({ id }) => wanted.has(id));
  }

  /** At once, and not in the order of the others. */
  addDownload(input: DownloadStartInput): Promise<TransferTaskSnapshot> {
    return this.parts.downloads.startDownload(input);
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
    return this.parts.controls.cancel(taskId);
  }

  cancelUpload(taskId: string): Promise<void> {
    return this.parts.controls.cancelUpload(taskId);
  }

  removeTask(taskId: string, direction: TransferDirection): void {
    this.parts.controls.removeTask(taskId, direction);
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

  cancelAll(direction?: TransferDirection): Promise<void> {
    return this.parts.bulk.cancelAll(direction);
  }

  retryAllFailed(direction?: TransferDirection): Promise<void> {
    return this.parts.bulk.retryAllFailed(direction);
  }

  clearAllFailed(): void {
    this.parts.bulk.clearAllFailed();
  }

  clearAllCompleted(): void {
    this.parts.bulk.clearAllCompleted();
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
    this.core.showSteps();
    this.parts.frames.showDeferred();
  }

  /** How many may run at once, as settings and engines have it. */
  get parallelism(): TransferParts['parallelism'] {
    return this.parts.parallelism;
  }

  /** What an earlier run has left. */
  get recovery(): TransferParts['recovery'] {
    return this.parts.recovery;
  }

  /** How tasks fare, over all their pauses and new tries. */
  get attempts(): Pick<TransferAttemptTracker, 'follow'> {
    return this.parts.tracker;
  }

  /** For whoever sends edited copies back. */
  get edits(): TransferParts['edits'] {
    return this.parts.edits;
  }

  /** Ends with the account. The lists stay as they were kept, and the host goes on with what runs. */
  dispose(): void {
    const { core } = this;
    const {
      scheduler,
      frames,
      progress,
      uploadReports,
      intake,
      emptyFolders,
      folders,
      controls,
      notices,
      tracker,
      perf,
    } = this.parts;
    const { downloads, downloadWaits, downloadReports, downloadIntake, offline } = this.parts;
    core.close();
    scheduler?.dispose();
    void core.withdrawQueuedDownloads('canceled');
    offline.stopPolling();
    frames.clearDoneTimers();
    core.releaseAll();
    controls.pendingDownloadPauses.clear();
    downloadWaits.dispose();
    downloadIntake.dispose();
    downloads.dispose();
    downloadReports.dispose();
    uploadReports.dispose();
    intake.dispose();
    emptyFolders.forget();
    folders.clear();
    progress.clear();
    notices.reset();
    tracker.reset();
    perf.flush();
    perf.dispose();
    this.uninstallPerf();
  }
}
