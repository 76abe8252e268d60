import { channels } from '../../../bridge/channels';
import { installTransferPerfReporter, TransferPerfReporter } from '../../telemetry/perfReporter';
import { NameQuestions } from '../conflicts/NameQuestions';
import { DownloadContexts } from '../download/DownloadContexts';
import { DownloadEvents } from '../download/DownloadEvents';
import { DownloadHandOff } from '../download/DownloadHandOff';
import { DownloadIntake } from '../download/DownloadIntake';
import { DownloadReports } from '../download/DownloadReports';
import { DownloadRetries } from '../download/DownloadRetries';
import { DownloadScheduler } from '../download/DownloadScheduler';
import { DownloadWaits } from '../download/DownloadWaits';
import { FolderBatches } from '../download/FolderBatches';
import { HostQueue } from '../download/HostQueue';
import { ResumeProgress } from '../download/ResumeProgress';
import { TaskTree } from '../download/TaskTree';
import { OfflineDownloads } from '../offline/OfflineDownloads';
import type { TransferServiceDeps } from '../serviceDeps';
import { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { CheckedUploads } from '../upload/CheckedUploads';
import { CloudFolders } from '../upload/CloudFolders';
import { EditUploads } from '../upload/EditUploads';
import { EmptyFolders } from '../upload/EmptyFolders';
import { InstantChecks } from '../upload/InstantChecks';
import { MediaProbe } from '../upload/MediaProbe';
import { Replacements } from '../upload/Replacements';
import { RetryContexts } from '../upload/RetryContexts';
import { risingTime } from '../upload/risingTime';
import { UploadContexts } from '../upload/UploadContexts';
import { UploadIntake } from '../upload/UploadIntake';
import { UploadReports } from '../upload/UploadReports';
import { UploadRequeue } from '../upload/UploadRequeue';
import { UploadRetries } from '../upload/UploadRetries';
import { UploadScheduler } from '../upload/UploadScheduler';
import { UploadSteps } from '../upload/UploadSteps';
import { BatchNotices } from './BatchNotices';
import { BulkOperations } from './BulkOperations';
import { CompletionFrames } from './CompletionFrames';
import { ListClearing } from './ListClearing';
import { Parallelism } from './Parallelism';
import { TaskControls } from './TaskControls';
import { TransferCore } from './TransferCore';
import { TransferRecovery } from './TransferRecovery';

/** Makes all that moves files of the account, from what the store and the host tell up to what people ask for. */
export function joinTransfers(deps: TransferServiceDeps) {
  const { platform, persistenceCallbacks: stored, onIntentFailed, onTaskDismissed } = deps;
  const perf = new TransferPerfReporter({
    send: reports => platform.ipc.send(channels.transfer.perf, reports),
  });
  const tracker = new TransferAttemptTracker(deps);
  const core = new TransferCore(deps);
  const frames = new CompletionFrames(core);
  const scheduled = new TaskTree();
  const uploadContexts = new UploadContexts(stored);
  const notices = new BatchNotices({ core, frames, uploadContexts, scheduled, listeners: deps });
  const ground = { platform, core, frames, notices, tracker, perf, onIntentFailed, onTaskDismissed };

  // From the scheduler of downloads to the host.
  const { schedulerDeps, schedulerOptions } = deps;
  const downloadContexts = new DownloadContexts(stored);
  core.follow({ replaced: () => downloadContexts.cutOff.clear() });
  const progress = new ResumeProgress(core);
  const waits = new DownloadWaits(core);
  const folderBatches = new FolderBatches(tracker, scheduled);
  const hostQueue = new HostQueue(platform, schedulerOptions.nativeQueueBuffer);
  const down = { ...ground, contexts: downloadContexts, progress, waits, folderBatches, scheduled };
  const downloadReports = new DownloadReports({ ...down, listeners: deps });
  const downloads = new DownloadHandOff({ ...down, reports: downloadReports });
  const events = new DownloadEvents({ ...down, reports: downloadReports, downloads }).forScheduler();
  const scheduler = new DownloadScheduler(schedulerOptions, { ...schedulerDeps, ...events }, scheduled);

  // From the scheduler of uploads to the service and the host.
  const { createCloudDir, isInBin, getSafeToken, editSaves, uploadService } = deps;
  const { uploadSchedulerOptions, queryDirContent, findFiles, serviceNow } = deps;
  const up = { ...ground, contexts: uploadContexts };
  const uploadReports = new UploadReports({ ...up, listeners: deps });
  const folders = new CloudFolders({ perf, createCloudDir, isInBin, stored });
  const edits = new EditUploads({ ...up, editSaves, persist: stored.persistUploadRetryBackup });
  const choiceTime = risingTime(serviceNow);
  const content = { queryDirContent, findFiles, serviceNow };
  const replacements = new Replacements({ ...up, ...content, folders, choiceTime });
  const instant = new InstantChecks({
    ...up,
    uploadService,
    folders,
    edits,
    replacements,
    reports: uploadReports,
  });
  const media = new MediaProbe(ground);
  const steps = new UploadSteps({ ...up, folders, instant, media, reports: uploadReports });
  const uploadScheduler = new UploadScheduler(uploadSchedulerOptions, {
    steps,
    onTaskStateChange(_taskId, snapshot) {
      if (!uploadReports.completeInstantUpload(snapshot)) core.show(snapshot);
    },
    onUploadFinished: snapshot => void uploadReports.completeInstantUpload(snapshot),
    onTaskFailed: event => uploadReports.notifyUploadFailedOnce(event),
    isPaused: taskId => core.pausedTasks.has(taskId),
  });

  // What people ask for, one by one and all at once.
  const { maxDownload } = schedulerOptions;
  const { maxUpload } = uploadSchedulerOptions;
  const schedulers = { scheduler, uploadScheduler, hostQueue };
  const parallelism = new Parallelism({ core, ...schedulers, maxDownload, maxUpload });
  const emptyFolders = new EmptyFolders({ ...up, folders, reports: uploadReports });
  const retryContexts = new RetryContexts({ ...up, edits, getSafeToken });
  const queueing = { ...up, uploadScheduler, parallelism, emptyFolders, retryContexts };
  const intake = new UploadIntake({ ...queueing, reports: uploadReports, choiceTime });
  const requeue = new UploadRequeue(queueing);
  const questions = new NameQuestions();
  const checked = new CheckedUploads({ ...content, platform, intake, questions, stored });
  const uploadRetries = new UploadRetries({ ...queueing, folders, replacements, intake, checked, requeue });
  const downloadRetries = new DownloadRetries({ ...down, scheduler, hostQueue, parallelism, downloads });
  const { transferApi, onOfflineTaskCompleted } = deps;
  const offline = new OfflineDownloads({ platform, core, transferApi, onOfflineTaskCompleted });
  const both = {
    ...ground,
    ...schedulers,
    uploadContexts,
    downloadContexts,
    requeue,
    downloadRetries,
    folders,
    folderBatches,
    progress,
    offline,
  };
  const controls = new TaskControls({ ...both, retryContexts, instant, reports: uploadReports, downloads });
  const downloadIntake = new DownloadIntake({ ...down, scheduler, parallelism, controls });
  const clearing = new ListClearing({ ...both, controls });
  const bulk = new BulkOperations({ ...both, controls, clearing, intake, uploadRetries, downloadIntake });
  const recovery = new TransferRecovery(both);
  // After all have heard of the last one's end.
  notices.onEnd = direction => setTimeout(() => clearing.trimHistory(direction));

  const uninstallPerf = installTransferPerfReporter(perf);
  const dispose = () => {
    core.close();
    questions.dispose();
    scheduler.dispose();
    void hostQueue.withdraw('canceled');
    offline.stopPolling();
    frames.clearDoneTimers();
    core.releaseAll();
    waits.dispose();
    downloads.dispose();
    downloadReports.dispose();
    folderBatches.clear();
    downloadContexts.clear();
    uploadReports.dispose();
    uploadContexts.clear();
    replacements.clear();
    emptyFolders.forget();
    folders.clear();
    progress.clear();
    notices.reset();
    tracker.reset();
    perf.flush();
    perf.dispose();
    uninstallPerf();
  };
  return {
    core,
    frames,
    tracker,
    notices,
    edits,
    contexts: uploadContexts,
    folders,
    intake,
    questions,
    checked,
    emptyFolders,
    uploadRetries,
    downloads,
    downloadIntake,
    downloadRetries,
    parallelism,
    controls,
    bulk,
    clearing,
    offline,
    recovery,
    dispose,
  };
}
