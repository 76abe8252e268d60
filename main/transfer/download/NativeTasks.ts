/*
 * Makes, starts and stops the engine's task for each download while the user may interrupt at any
 * wait. create runs in the background and leaves its promise in record.pendingCreate; start acts
 * once a task is bound, and stop takes the record out of both. Each asynchronous step asks
 * isCurrent again after waiting, because the record may by then belong to a newer attempt. A task
 * that comes too late is stopped, not bound. Stops in progress are kept in stoppingKeys, so that a
 * new task doesn't reuse a key the engine may still be writing under.
 */
import type { HostFailureCode } from '../../../common/hostFailure';
import { localFailureOf } from '../../../common/localFailureOf';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadEngine, DownloadTaskParams } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import { DownloadTargetError, eventWords, osErrnoOf } from '../failures';
import { captureOriginal } from './captureOriginal';
import { checkpointLost, filesUnchanged, lookAt, targetUnavailable } from './checkpointFiles';
import type { DestinationCleanups } from './DestinationCleanups';
import type { DownloadRecord } from './DownloadRecord';
import type { DownloadTasks } from './DownloadTasks';
import { discardCheckpoint } from './discardCheckpoint';
import { prepareTarget } from './prepareTarget';
import type { ReplacedOriginals } from './ReplacedOriginals';
import { assertRecordedDestination } from './recordedDestination';

const log = createMainLogger('download-service');

interface Needs {
  engine: DownloadEngine;
  /** The engine takes tasks from now on. */
  ready: Promise<void>;
  tasks: DownloadTasks;
  cleanups: DestinationCleanups;
  originals: ReplacedOriginals;
  /** Reads back what is at the target, or what can become it. */
  verify(record: DownloadRecord): void;
  /** In milliseconds. */
  noteCreation(duration: number): void;
}

/** The engine's part of each download: made, started and stopped, however fast the user changes their mind. */
export class NativeTasks {
  /** Of tasks that the engine may still be writing. */
  private readonly stoppingKeys = new Set<string>();
  /**
   * Shared by all files, so no two keys from this instance are equal: file a may get retry 1 and
   * file b then retry 2.
   */
  private retries = 0;
  private attempts = 0;

  constructor(private readonly needs: Needs) {}

  /** A key that the engine hasn't seen for this file. */
  newKey(fileId: string): string {
    return JSON.stringify({ fileId, retry: ++this.retries });
  }

  create(record: DownloadRecord): void {
    const { downloadInfo } = record.createParams;
    this.needs.tasks.speeds.register(record.fileId, downloadInfo.downloadUrl);
    // The record outlives a single attempt, so what the last one found must not steer this one. A
    // completeCheckpoint left over would send verify down the wrong way.
    Object.assign(record, {
      reconcileExisting: false,
      guardedOverwrite: false,
      readBack: undefined,
      resumeCheckpoint: undefined,
      completeCheckpoint: undefined,
      firstByteFrom: Date.now(),
      firstByteMs: undefined,
      lastDownloadIp: undefined,
      smallFirstByteAt: undefined,
      smallBodyFinishedAt: undefined,
    } satisfies Partial<DownloadRecord>);
    // Refers to creation before it is assigned. That works because runCreation first calls it
    // after awaiting ready, when creation and pendingCreate are both set; a call before that wait
    // would throw.
    const isCurrent = () => this.needs.tasks.isCurrent(record) && record.pendingCreate === creation;
    const creation: Promise<boolean> = this.runCreation(record, isCurrent);
    record.pendingCreate = creation;
  }

  /** Answers when nothing of a creation that nobody waits for is left in the engine. */
  private async runCreation(record: DownloadRecord, isCurrent: () => boolean): Promise<boolean> {
    const { tasks, cleanups, ready } = this.needs;
    try {
      await ready;
      // Only an explicit false, a cleanup that failed, blocks the target. No cleanup at all gives
      // undefined and passes.
      if ((await cleanups.at(record.targetPath)?.ready) === false) throw targetUnavailable();
      if (!isCurrent()) return true;
      const preparation = await prepareTarget(record, isCurrent);
      if (!preparation || !isCurrent()) return true;
      // What is there may suffice without the engine, so no task is made, and the check waits for
      // a start request.
      if (preparation.next === 'verify') {
        record.pendingCreate = undefined;
        if (record.startRequested) this.needs.verify(record);
        return true;
      }
      const taskId = await this.createInEngine(record, preparation.original, isCurrent);
      if (taskId === undefined) return true;
      // The engine has made a task that nobody wants any more. The answer of its stop becomes the
      // result of pendingCreate, which stop may be waiting for.
      if (!isCurrent()) return await this.stopInEngine(taskId);
      record.creatingNative = false;
      record.pendingCreate = undefined;
      tasks.bindNative(record, taskId);
      // start did nothing while there was no task id, so a request made in the meantime is
      // honoured here.
      if (record.startRequested) this.start(record);
    } catch (error) {
      // An attempt that was replaced or stopped must not report a failure on the newer one's
      // behalf.
      if (!isCurrent()) return true;
      record.creatingNative = false;
      record.pendingCreate = undefined;
      log.error(`[download] createTask failed file:${record.fileId}, err:`, error);
      this.fail(record, error, TransferErrorCode.ENGINE_CREATE_FAILED, 'download/not-created');
    }
    return true;
  }

  private async createInEngine(
    record: DownloadRecord,
    original: Parameters<typeof captureOriginal>[2] | undefined,
    isCurrent: () => boolean,
  ): Promise<number | undefined> {
    const { engine } = this.needs;
    const capture = original && (await captureOriginal(engine, record, original));
    if (!isCurrent()) return undefined;
    // Looked at again after the waits, since the engine would otherwise continue from files that
    // have changed.
    if (record.resumeCheckpoint && !filesUnchanged(record.resumeCheckpoint.files)) throw checkpointLost();
    if (this.stoppingKeys.has(record.nativeKey)) record.nativeKey = this.newKey(record.fileId);
    // False for an adopted checkpoint until runStart sets it to true.
    record.keepCheckpoint = !record.resumeCheckpoint;
    record.guardedOverwrite = capture !== undefined;
    // Set right before the engine is called: from here on a stop has to wait for pendingCreate,
    // while before this there is no task to wait for.
    record.creatingNative = true;
    const since = performance.now();
    const params = paramsOf(record);
    const taskId = capture
      ? await engine.createGuardedDownloadTask(params, capture)
      : await engine.createDownloadTask(params);
    this.needs.noteCreation(performance.now() - since);
    return taskId;
  }

  /** Does nothing for a task that the engine doesn't have yet: its creation starts it. */
  start(record: DownloadRecord): void {
    const { nativeTaskId } = record;
    if (nativeTaskId !== undefined) void this.runStart(record, nativeTaskId);
  }

  private async runStart(record: DownloadRecord, taskId: number): Promise<void> {
    const { engine } = this.needs;
    const isCurrent = () => record.nativeTaskId === taskId && !record.paused;
    await Promise.resolve(); // whoever starts it may still stop it in the same turn
    if (!isCurrent()) return;
    try {
      assertRecordedDestination(record);
      if (record.requireExistingCheckpoint) {
        // The target appeared although a checkpoint was to be continued. stop must come before
        // verify, as it aborts whatever verification the record holds.
        if (lookAt(record.targetPath)) {
          this.stop(record);
          record.reconcileExisting = true;
          return this.needs.verify(record);
        }
        if (!filesUnchanged(record.resumeCheckpoint?.files)) throw checkpointLost();
      }
      record.httpDiagnostics = { attempt: ++this.attempts, settledGets: 0, anomalousGets: 0, samples: [] };
      record.responseEtag = undefined;
      // From here the engine may write, so the partial files count as this download's own, even
      // where the checkpoint was adopted.
      record.keepCheckpoint = true;
      await engine.startTask(taskId);
      // The checkpoint fields are cleared only after a start that still counts, so a failed start
      // leaves them for stop and the next attempt.
      if (!isCurrent()) return;
      record.requireExistingCheckpoint = false;
      record.resumeCheckpoint = undefined;
    } catch (error) {
      // A file already being verified means that the task got to its end, so a late error of the
      // start no longer decides.
      if (!isCurrent() || record.verifyingFile) return;
      log.error(`[download] startTask failed file:${record.fileId}, err:`, error);
      this.stop(record);
      this.fail(record, error, TransferErrorCode.ENGINE_START_FAILED, 'download/not-started');
    }
  }

  /** `nativeStopped`: the engine has let go; `destinationReady`: the target is free, its partial files perhaps gone. */
  stop(
    record: DownloadRecord,
    discardPartial = false,
  ): { nativeStopped?: Promise<boolean>; destinationReady?: Promise<boolean> } {
    const { tasks, cleanups, originals } = this.needs;
    record.watchdog?.dispose();
    record.stallRecovery?.abort();
    record.verifyingFile?.abort();
    // Read before the record is reset below, which clears creatingNative and pendingCreate.
    const { nativeTaskId, creatingNative, pendingCreate } = record;
    tasks.unbindNative(record);
    Object.assign(record, {
      watchdog: undefined,
      stallRecovery: undefined,
      verifyingFile: undefined,
      httpDiagnostics: undefined,
      startRequested: false,
      pendingCreate: undefined,
      creatingNative: false,
    } satisfies Partial<DownloadRecord>);

    // Without a task id but with a creation in the engine, the creation is awaited instead:
    // pendingCreate is cleared by now, so runCreation finds itself outdated and stops the new task
    // itself.
    if (nativeTaskId !== undefined) this.awaitStop(record, this.stopInEngine(nativeTaskId));
    else if (creatingNative && pendingCreate) this.awaitStop(record, pendingCreate);
    // Publishing a checkpoint writes to the target without the engine, so it must be waited for as
    // well.
    const nativeStopped = record.nativeStopping ?? record.localPublication;
    const adopted = (record.resumeCheckpoint ?? record.completeCheckpoint)?.files;
    // Partial files are discarded only where the record shows a claim to them; a stop before that
    // leaves what lies at the target alone.
    const isOwn = record.keepCheckpoint || adopted || record.recordedDestination;
    // Handed to the cleanup tracker together with nativeStopped instead of being run here, because
    // the files may still be written.
    const discard = async () => {
      await originals.undo(record);
      return discardCheckpoint(record, adopted);
    };
    return {
      nativeStopped,
      destinationReady: cleanups.track(record, nativeStopped, discardPartial && isOwn ? discard : undefined),
    };
  }

  private awaitStop(record: DownloadRecord, stopping: Promise<boolean>): void {
    const { nativeKey } = record;
    record.nativeStopping = stopping;
    this.stoppingKeys.add(nativeKey);
    void stopping.then(isStopped => {
      // After a failed stop the key stays in the set, and a later creation under it takes a new
      // one.
      if (!isStopped) return;
      this.stoppingKeys.delete(nativeKey);
      // A later stop may have put its own promise here, which must not be cleared by this one.
      if (record.nativeStopping === stopping) record.nativeStopping = undefined;
    });
  }

  /**
   * Never rejects: an error becomes false, so callers can leave the promise unhandled.
   */
  private async stopInEngine(taskId: number): Promise<boolean> {
    try {
      await this.needs.engine.stopTask(taskId);
      return true;
    } catch (error) {
      log.warn('[download] stopTask rejected', error);
      return false;
    }
  }

  private fail(
    record: DownloadRecord,
    error: unknown,
    fallback: TransferErrorCode,
    failure: HostFailureCode,
  ): void {
    // Code and words follow the same order: the refusal's own, then what the system error maps to,
    // then the caller's fallback. An unmapped error during a start thus gives ENGINE_START_FAILED.
    const refusal = error instanceof DownloadTargetError ? error : undefined;
    const osErrno = osErrnoOf(error);
    const ret = refusal?.errorCode ?? mapOsErrorToTransferCode(osErrno) ?? fallback;
    const words = eventWords(refusal?.code ?? localFailureOf(osErrno) ?? failure);
    this.needs.tasks.finish(record, { type: 'fail', error: { ret, ...words, osErrno } });
  }
}

/**
 * highPrority 1 becomes true and 2 becomes false, and without a cookie no header is passed at all.
 */
function paramsOf({ uin, nativeKey, createParams }: DownloadRecord): DownloadTaskParams {
  const { savePath, downloadInfo: info } = createParams;
  return {
    uin,
    fileSize: info.fileSize,
    fileName: info.filename,
    filePath: savePath,
    key: nativeKey,
    url: info.downloadUrl,
    ip: info.downloadIp,
    sha: info.fileSha1,
    speedLimit: info.speedLimit,
    highPriority: info.highPrority === 1,
    channelCount: info.channelCount,
    blockSize: info.blockSize,
    header: info.cookie ? { Cookie: info.cookie } : undefined,
  };
}
