import { setImmediate as nextTurn } from 'node:timers/promises';
import { extractUploadHost } from '../../../common/diagAddresses';
import type { FailureReason, HostFailureCode } from '../../../common/hostFailure';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { UploadEngine, UploadFinish, UploadProgress } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { Monitor } from '../../monitor/Monitor';
import { eventWords, mapEngineErrorCode, normalizeEngineError } from '../failures';
import { type PoolProgress, StallWatchdog } from '../StallWatchdog';
import { hasOtherMark } from './contentMark';
import { type LiveTask, LiveTasks } from './LiveTasks';
import { sourceFailure } from './sourceFailure';
import type { FileUploadOrder } from './uploadOrders';

const log = createMainLogger('upload-service');

interface UploadTask extends LiveTask {
  /** The engine's number of it. */
  nativeId: number;
  serverName: string;
  /** Nothing before its first sign of life. */
  uploadedSize?: number;
}

/** Files on their way into the cloud. */
export class UploadTasks {
  readonly live = new LiveTasks<UploadTask>();
  private readonly byNativeId = new Map<number, UploadTask>();
  private readonly poolProgress: PoolProgress = {};

  constructor(private readonly needs: { engine: UploadEngine; monitor: Monitor }) {}

  create(fileId: string, uin: number, order: FileUploadOrder): void {
    const { filePath, callback, uploadInfo } = order;
    const task: UploadTask = {
      fileId,
      filePath,
      callback,
      nativeId: this.createNative(fileId, uin, order),
      serverName: uploadInfo.serverName,
      createdAt: performance.now(),
    };
    this.byNativeId.set(task.nativeId, task);
    this.live.add(task);
    log.debug('[upload] created nativeTask:', task.nativeId);
  }

  async start(fileId: string): Promise<void> {
    const task = this.live.get(fileId);
    if (!task || task.watchdog) return;
    const { engine } = this.needs;
    task.watchdog = new StallWatchdog({
      poolProgress: this.poolProgress,
      hasRecentActivity: () => engine.hasRecentUploadActivity(task.nativeId),
      onTimeout: reason =>
        this.fail(
          task,
          reason === 'idle' ? TransferErrorCode.WATCHDOG_IDLE : TransferErrorCode.WATCHDOG_START_TIMEOUT,
          'upload/stalled',
        ),
    });
    await nextTurn();
    if (this.live.get(fileId) !== task) return;
    try {
      engine.startTask(task.nativeId);
    } catch (error) {
      log.error('[upload] startTask failed:', error);
      this.fail(task, TransferErrorCode.ENGINE_START_FAILED, 'upload/not-started');
    }
  }

  isCommitting(fileId: string): boolean {
    const task = this.live.get(fileId);
    return task !== undefined && this.needs.engine.isCommitting(task.nativeId);
  }

  stop(fileId: string): void {
    const task = this.live.release(fileId);
    if (task) this.cancel(task);
  }

  advance({ taskId, uploadedSize, speed, exSpeed, adSpeed, flowState }: UploadProgress): void {
    const task = this.byNativeId.get(taskId);
    if (!task) return;
    const { monitor } = this.needs;
    if (task.uploadedSize === undefined)
      monitor.recordTransferPerf('upload', 'nativeFirstFrame', performance.now() - task.createdAt);
    monitor.addTransferPerfBytes('upload', uploadedSize - (task.uploadedSize ?? 0));
    task.uploadedSize = uploadedSize;
    this.live.advance(task, uploadedSize, {
      type: 'process',
      data: { processed: uploadedSize, speed, ex_speed: exSpeed, ad_speed: adSpeed, flow_state: flowState },
    });
  }

  async finish(finish: UploadFinish): Promise<void> {
    const { taskId, errCode, errMsg } = finish;
    const task = this.byNativeId.get(taskId);
    if (!task) return;
    this.byNativeId.delete(taskId);
    const { monitor } = this.needs;
    if (errCode === 0) {
      log.debug('[upload] done file:', task.fileId);
      monitor.recordTransferPerf('upload', 'nativeUpload', performance.now() - task.createdAt);
      this.live.end(task.fileId, { type: 'done', data: {} });
      return;
    }
    log.error(`[upload] fail file:${task.fileId} ret:${errCode} msg:${errMsg}`);
    monitor.countTransferPerf('upload', 'nativeFail');
    task.watchdog?.dispose();
    const source = await sourceFailure(task.filePath, errCode);
    this.live.end(task.fileId, {
      type: 'fail',
      error: {
        ret: mapEngineErrorCode(errCode, errMsg),
        msg: errMsg,
        failure: engineFailure(finish),
        engineCode: errCode,
        uploadHost: extractUploadHost(task.serverName),
        ...source,
      },
    });
  }

  dispose(): void {
    this.byNativeId.clear();
    this.live.dispose();
  }

  private createNative(fileId: string, uin: number, order: FileUploadOrder): number {
    const { filePath, fileSize, fileMark, goesFirst, uploadInfo, bypassSpeedLimit } = order;
    try {
      return this.needs.engine.createUploadTask({
        uin,
        fileId,
        filePath,
        checkKey: uploadInfo.checkKey,
        fileSize,
        sha: uploadInfo.fileSha1,
        hasChanged: async () => fileMark !== undefined && (await hasOtherMark(filePath, fileMark)),
        serverName: uploadInfo.serverName,
        serverIp: uploadInfo.serverIp,
        serverPort: uploadInfo.serverPort,
        sliceSize: uploadInfo.blockSize,
        uploadExInfo: uploadInfo.uploadEx,
        channelCount: uploadInfo.channelCount,
        extChannelCount: uploadInfo.extChannelCount,
        cmdTime: 0,
        cpsTime: 0,
        shaTime: 0,
        goesFirst,
        bypassSpeedLimit,
      });
    } catch (error) {
      throw normalizeEngineError(error);
    }
  }

  private cancel({ nativeId }: UploadTask): void {
    this.byNativeId.delete(nativeId);
    try {
      this.needs.engine.stopTask(nativeId);
    } catch (error) {
      log.error('[upload] stopTask failed:', error);
    }
  }

  private fail(task: UploadTask, ret: TransferErrorCode, failure: HostFailureCode): void {
    this.needs.monitor.countTransferPerf('upload', 'nativeFail');
    this.cancel(task);
    this.live.end(task.fileId, { type: 'fail', error: { ret, ...eventWords(failure) } });
  }
}

const engineFailures: Record<number, HostFailureCode> = {
  10002: 'upload/timed-out',
  10005: 'upload/bad-answer',
  10006: 'source/unreadable',
  10007: 'upload/no-channel',
  10008: 'upload/bad-channel',
};

/** What the engine means by a code of its own. */
function engineFailure({ errCode: code, isRefusal }: UploadFinish): FailureReason | undefined {
  const known = isRefusal ? undefined : engineFailures[code];
  return known && { code: 'failure/with-code', values: { message: { code: known }, code } };
}
