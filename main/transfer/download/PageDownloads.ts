import path from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { DownloadInfo, DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { ShellPage } from '../../../shell/types';
import { createMainLogger } from '../../log/logger';
import type { SettingsStore } from '../../settings/SettingsStore';
import { buildDownloadFailureDiag, snapshotFailure } from '../failures';
import type { TransferBroadcast } from '../TransferBroadcast';
import type { EngineEventCallback } from '../TransferEngineEvent';
import type { TransferMembership } from '../TransferMembership';
import type { TransferPowerSave } from '../TransferPowerSave';
import { completeDownloadInfo } from './completeDownloadInfo';
import type { AssignedTarget } from './DownloadRecord';
import type { DownloadService } from './DownloadService';
import { isOfContent } from './resumeDecision';
import { startFailure } from './startFailure';
import type { DownloadTargetJournal } from './targetRecords';

const log = createMainLogger('download-handler');
const tag = '[download-handler]';
/** Other work has its turn in between. */
const tasksAtOnce = 500;

interface PageDownloadsNeeds {
  engines: { getDownloadService(): DownloadService };
  openJournal(taskId: string, sourceFileId?: string): DownloadTargetJournal | undefined;
  forgetTargets(taskIds: readonly string[]): void;
  settings: Pick<SettingsStore, 'getTransfer' | 'getDownloadPath'>;
  membership: TransferMembership;
  broadcast: TransferBroadcast;
  powerSave: TransferPowerSave;
}

/** One start of a task. */
interface Run {
  fileId: string;
  name: string;
  /** The page knows that it ends. */
  isPaused: boolean;
}

/** The downloads that pages have asked for, by the pages' own task ids. */
export class PageDownloads {
  private readonly runs = new Map<string, Run>();
  /** Canceled, while the engine still holds their files. */
  private readonly stopping = new Map<string, Promise<unknown>>();

  constructor(private readonly needs: PageDownloadsNeeds) {}

  /** Answers at once how the start went. `ended` is called when the download has come to its end by itself. */
  start(page: ShellPage, input: DownloadStartInput, ended?: () => void): TransferTaskSnapshot {
    const { taskId, downloadInfo } = input;
    const snapshot = makeDownloadStartSnapshot(input);
    try {
      return this.run(page, input, snapshot, ended);
    } catch (error) {
      const run = this.runs.get(taskId);
      if (run) run.isPaused = false;
      log.error(`${tag} start failed:`, error);
      const { errorCode, failure, osErrno } = startFailure(error);
      return {
        ...snapshot,
        status: 'failed',
        errorCode,
        ...snapshotFailure(failure),
        failureDiag: buildDownloadFailureDiag({ osErrno }, downloadInfo.downloadUrl, downloadInfo.downloadIp),
      };
    }
  }

  /** Its page hears of nothing but the next start. Answers when the engine has let go, if there was a run. */
  pause(taskId: string): Promise<boolean> | undefined {
    const run = this.runs.get(taskId);
    if (!run) return undefined;
    run.isPaused = true;
    this.needs.powerSave.untrack(taskId);
    return this.needs.engines.getDownloadService().pauseDownload(run.fileId);
  }

  /** Removes what has been loaded as well. */
  cancel(taskId: string, requester?: ShellPage): Promise<boolean> | undefined {
    const run = this.runs.get(taskId);
    if (!run) return undefined;
    const confirmation = this.needs.engines.getDownloadService().stopDownload(run.fileId, true);
    this.needs.broadcast.broadcast(makeCanceledSnapshot(taskId, run.name), requester);
    this.forget(taskId);
    if (confirmation) {
      this.stopping.set(taskId, confirmation);
      void confirmation.finally(() => this.stopping.delete(taskId));
    }
    return confirmation;
  }

  /** Nobody goes on with the tasks. What is left of them goes once nothing writes there any more. */
  async forgetTargets(taskIds: readonly string[]): Promise<void> {
    for (let from = 0; from < taskIds.length; from += tasksAtOnce) {
      const some = taskIds.slice(from, from + tasksAtOnce);
      await Promise.all(some.map(taskId => this.stopping.get(taskId)));
      try {
        this.needs.forgetTargets(some.filter(taskId => !this.runs.has(taskId)));
      } catch (error) {
        log.warn(`${tag} forget targets:`, error);
      }
      await nextTurn();
    }
  }

  /** What has been loaded stays. */
  stop(taskId: string): Promise<boolean> | undefined {
    const run = this.runs.get(taskId);
    try {
      return run && this.needs.engines.getDownloadService().stopDownload(run.fileId);
    } catch (error) {
      log.warn(`${tag} stop queued task owner:`, error);
      return Promise.resolve(false);
    } finally {
      this.forget(taskId);
    }
  }

  /** When the account ends. */
  stopAll(): void {
    for (const taskId of this.runs.keys()) this.stop(taskId);
  }

  private run(
    page: ShellPage,
    input: DownloadStartInput,
    snapshot: TransferTaskSnapshot,
    ended?: () => void,
  ): TransferTaskSnapshot {
    const { engines, openJournal, forgetTargets, membership, broadcast, powerSave } = this.needs;
    const { taskId, sourceFileId, resumeLocalFilePath } = input;
    const service = engines.getDownloadService();
    // Its page is about to close. Nobody could note down whose file it is: the next run would load it once more.
    if (!service.hasAccount) return { ...snapshot, status: 'canceled' };
    const before = openJournal(taskId, sourceFileId);
    const record = before?.record;
    const savePath = path.resolve(
      input.savePath || folderOf(resumeLocalFilePath ?? record?.targetPath) || this.usualFolder(),
    );
    const downloadInfo = completeDownloadInfo(input.downloadInfo, membership);
    // The file has changed since an earlier run, and what that has loaded is of no use.
    const isAfresh =
      !this.runs.has(taskId) &&
      !input.requireExistingCheckpoint &&
      record !== undefined &&
      !isOfContent(record, downloadInfo);
    if (isAfresh) forgetTargets([taskId]);
    const earlier = isAfresh
      ? { journal: openJournal(taskId, sourceFileId) }
      : {
          journal: before,
          resumePath: resumeLocalFilePath,
          checkpointVersion: input.downloadCheckpointVersion,
          requireExistingCheckpoint: input.requireExistingCheckpoint,
        };
    const report: { event?: EngineEventCallback } = {};
    const created = service.createDownload({
      taskId,
      savePath,
      downloadInfo,
      allowOverwrite: input.overwrite ?? false,
      mayBeThere: input.mayBeThere,
      callback: event => report.event?.(event),
      onMoved(target) {
        run.name = target.filename;
        Object.assign(started, aboutTarget(target));
      },
      overwriteIdentity: input.downloadOverwriteIdentity,
      ...earlier,
    });
    const run: Run = { fileId: created.fileId, name: created.filename, isPaused: false };
    const started: TransferTaskSnapshot = {
      ...snapshot,
      ...aboutTarget(created),
      downloadTargetAssigned: true,
      downloadOverwriteIdentity: created.downloadOverwriteIdentity,
    };
    report.event = this.reporter(run, started, input.downloadInfo, ended);
    this.runs.set(taskId, run);
    broadcast.register(taskId, page);
    powerSave.track(taskId, page);
    try {
      service.startDownload(run.fileId);
    } catch (error) {
      this.forget(taskId);
      throw error;
    }
    log.info(`${tag} started task: ${taskId}, filename: ${run.name}, savePath: ${savePath}`);
    return started;
  }

  /** Turns what becomes of a run into what its page is told. A run that another one has replaced is not heard. */
  private reporter(
    run: Run,
    started: TransferTaskSnapshot,
    { downloadUrl, downloadIp }: DownloadInfo,
    ended?: () => void,
  ): EngineEventCallback {
    const { broadcast, powerSave } = this.needs;
    const taskId = started.id;
    let loadedBytes = 0;
    let isOver = false;
    return event => {
      if (isOver || this.runs.get(taskId) !== run) return;
      if (event.type === 'process') {
        loadedBytes = event.data.processed ?? 0;
        broadcast.broadcast({ ...started, loadedBytes, bytesPerSec: event.data.speed ?? 0 });
        return;
      }
      isOver = true;
      ended?.();
      if (run.isPaused && event.type === 'fail') {
        powerSave.untrack(taskId);
        return;
      }
      const { ttfbMs } = event;
      if (event.type === 'done') {
        // How large a package is, nobody knows before its end.
        const { file_size: size = started.totalBytes } = event.data;
        broadcast.broadcast({ ...started, status: 'completed', totalBytes: size, loadedBytes: size, ttfbMs });
      } else {
        const { ret, retainedInvalidOutputPath } = event.error;
        broadcast.broadcast({
          ...started,
          status: 'failed',
          loadedBytes,
          errorCode: ret,
          ...snapshotFailure('download/failed', event.error),
          retainedInvalidOutputPath,
          ttfbMs,
          failureDiag: buildDownloadFailureDiag(event.error, downloadUrl, downloadIp),
        });
      }
      this.forget(taskId);
    };
  }

  private forget(taskId: string): void {
    this.runs.delete(taskId);
    this.needs.broadcast.unregister(taskId);
    this.needs.powerSave.untrack(taskId);
  }

  private usualFolder(): string {
    const { settings } = this.needs;
    return settings.getTransfer().downloadPath || settings.getDownloadPath();
  }
}

const aboutTarget = ({ filename, targetPath, downloadCheckpointVersion }: AssignedTarget) => ({
  name: filename,
  localFilePath: targetPath,
  downloadCheckpointVersion,
});

const folderOf = (file: string | undefined) => file && path.dirname(file);

export const makeDownloadStartSnapshot = ({
  taskId,
  downloadInfo,
}: DownloadStartInput): TransferTaskSnapshot => ({
  id: taskId,
  kind: 'normal',
  direction: 'download',
  name: downloadInfo.filename,
  totalBytes: downloadInfo.fileSize,
  loadedBytes: 0,
  status: 'running',
  errorMessage: null,
  createdAt: Date.now(),
});

const makeCanceledSnapshot = (taskId: string, name: string): TransferTaskSnapshot => ({
  id: taskId,
  kind: 'normal',
  direction: 'download',
  name,
  totalBytes: 0,
  loadedBytes: 0,
  status: 'canceled',
  errorMessage: null,
  createdAt: Date.now(),
});
