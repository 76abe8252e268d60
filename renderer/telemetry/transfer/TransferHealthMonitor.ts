/*
 * Turns what happens to upload and download attempts into telemetry events. The attempt handlers
 * look up the batch's mode, leave a line in the ring buffer, bring the journey ledger up to date
 * where it follows the journey, and then dispatch an event or stay silent. A start puts the
 * attempt into inFlight, and its result or cancellation takes it out. Error counts gathered from
 * results wait in the batch's state until the batch settles. A journey is told as settled only
 * when the ledger answers with an entry, so the ledger decides that moment and this class the
 * wording.
 */
import type { NativeOpenStatus } from '../../../common/nativeOpen';
import { sanitizeErrorMessage } from '../../../common/telemetry/cleanText';
import {
  errorCategories,
  scenes,
  type TelemetryEventName,
  type TelemetryFieldsOf,
  type TelemetryScene,
  type TelemetryTransferMode,
  transferModes,
} from '../../../common/telemetry/events';
import { textOfError } from '../../../common/textOfError';
import type {
  TransferAttemptCancelled,
  TransferAttemptResult,
  TransferAttemptStarted,
  TransferBatchSettled,
  TransferIntentFailure,
} from '../../../common/transferAttempts';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { FailureDiag, TransferTaskSnapshot } from '../../../common/transferTask';
import { reasonOf } from '../../foundation/errors';
import { classifyTransferError, extractErrorCode } from '../classifyTransferError';
import {
  fileFields,
  formatTopCounts,
  newTelemetryEventId,
  sanitizeDiagToken,
  sanitizeIpAddress,
  toAttemptBucket,
  toAvgSpeedBps,
  toIntString,
  toMedianMs,
  toTelemetryHost,
} from '../encoders';
import { BatchModes } from './BatchModes';
import type { TransferDiagRingBuffer } from './TransferDiagRingBuffer';
import type { JourneyAttempt, TransferJourneyEntry, TransferJourneyLedger } from './TransferJourneyLedger';

type Direction = TransferTaskSnapshot['direction'];
/**
 * Stands for downloads as well: the fields shared by both directions are typed after the upload
 * event.
 */
type Common = TelemetryFieldsOf<'upload_started'>;
/**
 * These are plain values, in contrast to the getters below, which are asked again for each event
 * because their answers can change while the client runs.
 */
type ClientFields = Pick<
  Common,
  'clientPlatform' | 'osArch' | 'appVersion' | 'buildId' | 'appEnv' | 'channel' | 'sdkVersion'
>;

/** What every event tells of the client and its surroundings. */
export interface TransferTelemetryContext extends ClientFields {
  getVipTier(): Common['vipTier'];
  getNetOnline(): Common['netOnline'];
  getProxyEnabled(): Common['proxyEnabled'];
  getSpeedLimited(direction: Direction): Common['speedLimited'];
  getParallelTasks(direction: Direction): string;
}

/** How the telemetry client itself does. */
interface RuntimeHealth {
  oxwellReady: boolean;
  dropped: number;
  sendFail: number;
  offlineQueueDepth: number;
  offlineReplayed: number;
  offlineExpired: number;
  offlineSkippedScope: number;
}

/**
 * Passed in from outside, so this class neither sends nor stores anything by itself.
 */
interface Needs {
  context: TransferTelemetryContext;
  emitEvent<Name extends TelemetryEventName>(name: Name, fields: TelemetryFieldsOf<Name>): void;
  getRuntimeHealth(): RuntimeHealth;
  /** Whatever is told from now on leaves at once. */
  sendNow(): void;
  ledger: TransferJourneyLedger;
  ringBuffer: TransferDiagRingBuffer;
  /** Nothing while the host has not answered. */
  getPreviousCleanExit(): boolean | undefined;
}

const healthIntervalMs = 30 * 60 * 1000;
/**
 * Bounds the memory for attempts whose end is never reported. Beyond it the attempt that has been
 * in the map longest is forgotten.
 */
const mostInFlight = 2000;
/**
 * Up to 200 interrupted tasks get an event each; from 201 on a single summary stands for all of
 * them.
 */
const mostInterrupted = 200;
const slowCancelMs = 15_000;

/**
 * Numbers come out as their digits, so text(5) is '5' although the type says 'true' or 'false'.
 * The narrow type lets the result fit boolean-like fields and plain string fields alike; give it
 * numbers only for the latter.
 */
const text = (value: number | boolean) => String(value) as 'true' | 'false';

/** Tells what becomes of uploads and downloads, and no more of large batches than one needs to know. */
export class TransferHealthMonitor {
  private readonly modes: BatchModes;
  /** Whether the machine has slept meanwhile. */
  private readonly inFlight = new Map<string, { suspended: boolean }>();
  private readonly startedAt = Date.now();
  /**
   * These counters and startedAt run for the life of the monitor. A logout does not reset them, so
   * monitor_health can span several logins.
   */
  private emitted = 0;
  private unknownCategory = 0;
  private invalidEnum = 0;

  constructor(private readonly needs: Needs) {
    // When a batch outgrows being told one by one, its open journeys leave the ledger. Otherwise
    // they would stay open there and be told as abandoned a week later.
    this.modes = new BatchModes({ onOutgrown: batchId => needs.ledger.dropUnsettledByBatch(batchId) });
  }

  /** Answers its stop. */
  startHealthReporting(): () => void {
    // Sweeps before it reports, so that the health event already counts the journeys just given
    // up.
    const report = () => {
      for (const entry of this.needs.ledger.sweepExpired()) this.emitTaskSettled(entry);
      this.emitMonitorHealth();
    };
    // The first report comes at a random moment between 1 and 6 minutes after the start. The
    // interval runs independently of it, so the second comes 30 minutes after the start and not 30
    // minutes after the first.
    const first = setTimeout(report, 60_000 + Math.random() * 300_000);
    const all = setInterval(report, healthIntervalMs);
    const leave = () => {
      const { ledger, ringBuffer, sendNow } = this.needs;
      // Has to come first: the health event at the end of this function would otherwise wait for a
      // later sending that the closing page may not live to see. The two flushes write what is
      // still waiting for a timer.
      sendNow();
      ledger.flushNow();
      ringBuffer.flushMirrorNow();
      this.emitMonitorHealth();
    };
    addEventListener('beforeunload', leave);
    return () => {
      clearTimeout(first);
      clearInterval(all);
      removeEventListener('beforeunload', leave);
    };
  }

  readonly handleAttemptStarted = (attempt: TransferAttemptStarted): void => {
    const { attemptId, attemptSeq, taskId, journeyId, batchId, direction, triggerType } = attempt;
    // A Map keeps the order of insertion, so its first key is the oldest. An id that is already
    // there is overwritten without growing the map, and then nothing has to go. An attempt pushed
    // out loses only its suspend mark; its result is still told.
    if (this.inFlight.size >= mostInFlight && !this.inFlight.has(attemptId)) {
      this.inFlight.delete(this.inFlight.keys().next().value!);
    }
    this.inFlight.set(attemptId, { suspended: false });
    const { mode, blocked } = this.modes.resolve(batchId, attempt.batchSize);
    // A journey that was blocked and now tries again no longer counts as blocked when the batch
    // settles.
    blocked.delete(journeyId);
    const known = this.identityOf(attempt);
    this.needs.ringBuffer.record({
      priority: 'P1',
      kind: 'attempt_started',
      journeyId,
      taskId,
      batchId,
      direction,
      detail: `seq=${attemptSeq} trigger=${triggerType} mode=${mode}`,
    });
    // Only full batches open journeys in the ledger at the start. The scene passed on has already
    // been checked, so an unknown one is not counted twice.
    if (mode === 'full') this.needs.ledger.recordAttemptStarted(journeyAttemptOf(attempt, known.scene));
    if (mode === 'aggregate') return;
    this.dispatch(`${direction}_started`, {
      ...known,
      result: 'started',
      batchMode: mode,
      transferMode: this.transferModeOf(attempt.transferMode),
      sizeBytes: toIntString(attempt.fileSize),
    });
  };

  /**
   * Counts the failure for the batch, closes the attempt, records it, and then decides separately
   * whether the journey and whether the attempt itself are told.
   */
  readonly handleAttemptResult = (attempt: TransferAttemptResult): void => {
    const { attemptId, attemptSeq, taskId, journeyId, batchId, direction, stage, failureDiag } = attempt;
    // The rest, batch, holds the blocked set and the two count maps. They are changed in place
    // here and read again by handleBatchSettled.
    const { mode, ...batch } = this.modes.resolve(batchId, attempt.batchSize);
    const end =
      attempt.result === 'success'
        ? ({ result: 'success', errorCategory: 'none', errorCode: '0', errorMessage: '' } as const)
        : this.classify(attempt);
    // A blocked result enters the category and code counts too. The blocked set holds journeys and
    // not attempts, so one journey blocked twice counts once.
    if (end.result !== 'success') {
      if (end.result === 'blocked') batch.blocked.add(journeyId);
      for (const [counts, key] of [
        [batch.categories, end.errorCategory],
        [batch.codes, end.errorCode],
      ] as const) {
        counts.set(key, (counts.get(key) ?? 0) + 1);
      }
    }
    const known = this.identityOf(attempt);
    // Must be read before the delete below. Without a suspend the field stays undefined instead of
    // 'false', as it does for an attempt that is no longer in the map.
    const hadSystemSuspend = this.inFlight.get(attemptId)?.suspended ? 'true' : undefined;
    this.inFlight.delete(attemptId);
    const { result, errorCategory, errorCode } = end;
    // A success passes undefined, which makes detailsOf start from an empty diagnosis, so
    // leftovers of an earlier failure do not get into a success event.
    const details = detailsOf(result === 'success' ? undefined : failureDiag);

    const { ringBuffer, ledger } = this.needs;
    ringBuffer.record({
      priority: result === 'failed' ? 'P0' : 'P1',
      kind: 'attempt_result',
      journeyId,
      taskId,
      batchId,
      direction,
      stage,
      result,
      errorCategory,
      errorCode,
      httpStatus: details.httpStatus,
      downloadHost: details.downloadHost,
      xTraceId: details.xTraceId,
      osErrno: details.osErrno,
      detail: hadSystemSuspend && 'hadSystemSuspend=true',
    });
    // Comes after the record above, so that the buffer already holds this result when it decides
    // about a dump.
    ringBuffer.dumpIfWorthIt(journeyId, { result, errorCategory, attemptSeq });
    // A journey already open in the ledger, such as one restored from the last run, has to be
    // brought to its end here even if its batch is not full. A failed result leaves it open, and
    // then the ledger answers nothing and no event goes out.
    if (mode === 'full' || ledger.hasUnsettled(taskId, journeyId)) {
      this.emitTaskSettled(ledger.recordAttemptResult(journeyAttemptOf(attempt, known.scene), end));
    }
    // Successes in bulk batches show up only in the counts of batch_settled; failed and blocked
    // results there are still told one by one. Aggregate batches tell neither.
    if (mode === 'aggregate' || (mode === 'bulk' && result === 'success')) return;
    this.dispatch(`${direction}_result`, {
      ...known,
      ...end,
      ...details,
      batchMode: mode,
      transferMode: this.transferModeOf(attempt.transferMode),
      stage,
      hadFailure: text(attempt.hadFailure),
      hadSystemSuspend,
      sizeBytes: toIntString(attempt.fileSize),
      transferredBytes: toIntString(attempt.transferredBytes),
      queueWaitMs: toIntString(attempt.queueWaitMs),
      prepareMs: toIntString(attempt.prepareMs),
      ttfbMs: toIntString(attempt.ttfbMs),
      transferMs: toIntString(attempt.transferMs),
      durationMs: toIntString(attempt.durationMs),
      channelCount: toIntString(attempt.channelCount),
      avgSpeedBps:
        result === 'success' ? toAvgSpeedBps(attempt.transferredBytes, attempt.transferMs) : undefined,
    });
  };

  /**
   * Needs only the mode, since a cancellation changes none of the batch's error counts. The
   * settled event counts cancellations from the number it is handed.
   */
  readonly handleAttemptCancelled = (attempt: TransferAttemptCancelled): void => {
    const { attemptId, taskId, journeyId, batchId, direction, reason, hadFailure, durationMs } = attempt;
    this.inFlight.delete(attemptId);
    const mode = this.modes.modeOf(batchId, attempt.batchSize);
    const known = this.identityOf(attempt);
    const { ringBuffer, ledger } = this.needs;
    ringBuffer.record({
      priority: hadFailure ? 'P0' : 'P1',
      kind: 'attempt_cancelled',
      journeyId,
      taskId,
      batchId,
      direction,
      result: 'cancelled',
      detail: `reason=${reason} hadFailure=${hadFailure}`,
    });
    // Unlike a failed result, a cancellation ends the journey at once.
    if (mode === 'full' || ledger.hasUnsettled(taskId, journeyId)) {
      this.emitTaskSettled(ledger.recordAttemptCancelled(journeyAttemptOf(attempt, known.scene), hadFailure));
    }
    if (mode === 'aggregate') return;
    // slowCancel marks a user who gave up after waiting, not after an error. Without a failure,
    // 15000 ms gives 'true' and 14999 ms 'false'; a missing duration counts as 0, and an earlier
    // failure always gives 'false'.
    this.dispatch(`${direction}_result`, {
      ...known,
      result: 'cancelled',
      batchMode: mode,
      transferMode: 'unknown',
      stage: 'transfer',
      hadFailure: text(hadFailure),
      slowCancel: text(!hadFailure && (durationMs ?? 0) >= slowCancelMs),
      errorCategory: 'user_cancel',
      errorCode: '0',
      cancelReason: reason,
      sizeBytes: toIntString(attempt.fileSize),
      durationMs: toIntString(durationMs),
    });
  };

  /**
   * Sums up a batch whose attempts were not all told one by one. A full batch gets no summary,
   * because its journeys have each had their own event.
   */
  readonly handleBatchSettled = (settled: TransferBatchSettled): void => {
    const { batchId, direction, batchSize } = settled;
    const { mode, blocked, categories, codes } = this.modes.resolve(batchId, batchSize);
    // Comes after resolve, whose set and maps are still needed below, and before the return, so
    // that full batches are ended as well.
    this.modes.end(batchId);
    if (mode === 'full') return;
    // failedCount includes blocked journeys, which are told apart here. With 10 successes, 5
    // failures and 2 blocked, failed is 3 and effectiveAttemptCount 13. The lower bound of 0 holds
    // when more journeys are blocked than failures were counted.
    const failed = Math.max(0, settled.failedCount - blocked.size);
    this.dispatch('batch_settled', {
      ...this.commonFields(direction),
      eventId: newTelemetryEventId(),
      direction,
      batchId,
      mode,
      scene: this.sceneOf(settled.scene, direction),
      batchSize: text(batchSize),
      startedCount: text(settled.startedCount),
      effectiveAttemptCount: text(settled.successCount + failed),
      successCount: text(settled.successCount),
      failedCount: text(failed),
      blockedCount: text(blocked.size),
      cancelledCount: text(settled.cancelledCount),
      hadFailure: text(failed > 0),
      bytesTotal: toIntString(settled.bytesTotal) ?? '0',
      durationP50Ms: toMedianMs(settled.durationsMs),
      failedTopCategories: formatTopCounts(categories),
      failedTopCodes: formatTopCounts(codes),
    });
  };

  /**
   * Dismissing a task ends its journey: as failed if it ever had a failure, otherwise as
   * cancelled. A journey that is unknown or already settled yields no event, only the line in the
   * ring buffer.
   */
  readonly handleTaskDismissed = (taskId: string, journeyId = taskId): void => {
    this.needs.ringBuffer.record({ priority: 'P1', kind: 'task_dismissed', journeyId, taskId });
    this.emitTaskSettled(this.needs.ledger.recordTaskDismissed(taskId, journeyId));
  };

  /**
   * The transfer failed before there was an attempt, so there is no journey to look up, and
   * neither the ledger nor a batch is touched.
   */
  readonly handleIntentFailed = (failure: TransferIntentFailure): void => {
    const { direction, stage } = failure;
    const { result, errorCategory, errorCode, errorMessage } = this.classifyIntent(failure);
    const scene = this.sceneOf(failure.scene, direction);
    // Shared by the buffer and the event. The error message is left out here and goes into the
    // event alone.
    const told = { direction, stage, result, errorCategory, errorCode };
    this.needs.ringBuffer.record({
      priority: 'P0',
      kind: 'intent_failed',
      ...told,
      detail: `scene=${scene}`,
    });
    this.dispatch('transfer_intent_failed', {
      ...this.commonFields(direction),
      eventId: newTelemetryEventId(),
      ...told,
      scene,
      hadFailure: text(result !== 'blocked'),
      errorMessage,
    });
  };

  readonly handleNativeOpenStatus = (change: NativeOpenStatus): void => {
    const { status, errorCode, error, failure, fileName = '' } = change;
    // Only failures have a code, also that of a document that no program opens, which comes as "cancelled". An error
    // without one tells where a save went.
    const hasFailed = errorCode !== undefined;
    // Other states without a code are steps on the way and not an outcome, so they are not told.
    if (!hasFailed && status !== 'watching' && status !== 'cancelled') return;
    const none = { errorCode: '0', errorMessage: '' };
    // A code outweighs the status: "cancelled" with a code is classified as a failure, while
    // "cancelled" without one becomes user_cancel. Watching means that the document was opened.
    const end = hasFailed
      ? this.classify({
          direction: 'download',
          errorCode,
          errorMessage: error,
          failure,
          stage: 'open',
          fileName,
        })
      : status === 'watching'
        ? ({ result: 'success', errorCategory: 'none', ...none } as const)
        : ({ result: 'cancelled', errorCategory: 'user_cancel', ...none } as const);
    this.dispatch('native_open_result', {
      ...this.commonFields('download'),
      ...fileFields(fileName),
      ...end,
      eventId: newTelemetryEventId(),
      direction: 'download',
      scene: 'native_open',
      transferMode: 'unknown',
      stage: 'open',
      triggerType: 'initial',
      attemptBucket: '1',
      hadFailure: text(hasFailed),
    });
  };

  /** A saved edit could not even start on its way back. */
  readonly handleNativeEditStartFailed = (failure: {
    error: unknown;
    fileName: string;
    errorReason?: string;
  }): void => {
    const { error, fileName, errorReason } = failure;
    // An error without any text falls back to a fixed message below, so that the classifier has
    // something to go by.
    const told = textOfError(error ?? '');
    // With no attempt behind it, this goes out as an upload_result without journey, task or
    // attempt id, and the ledger does not hear of it. An error that carries no code of its own
    // counts as ENGINE_START_FAILED.
    this.dispatch('upload_result', {
      ...this.commonFields('upload'),
      ...fileFields(fileName),
      ...this.classify({
        direction: 'upload',
        errorCode: extractErrorCode(error, 'upload') ?? TransferErrorCode.ENGINE_START_FAILED,
        errorReason,
        errorMessage: told || '本地编辑回传任务入队失败',
        failure: reasonOf(error),
        stage: 'start_ipc',
        fileName,
      }),
      eventId: newTelemetryEventId(),
      scene: 'native_edit',
      transferMode: 'unknown',
      stage: 'start_ipc',
      triggerType: 'initial',
      attemptBucket: '1',
      hadFailure: 'true',
    });
  };

  /** The tasks that the last run has left behind. */
  handleLoginHydrate(interrupted: readonly TransferTaskSnapshot[]): void {
    const { ledger } = this.needs;
    // Loading has to come before marking, because it empties the ledger's memory and would wipe
    // the marks. It also lets journeys older than a week be given up first; marking them would set
    // their last attempt to now and keep them open.
    for (const entry of ledger.loadAndSweep()) this.emitTaskSettled(entry);
    ledger.markRestartInterrupted(interrupted);
  }

  /**
   * Tells the interruption itself, while handleLoginHydrate prepares the ledger for what becomes
   * of these tasks later. Folders are skipped, and if nothing else is left there is neither a
   * record nor an event.
   */
  handleRestartInterrupted(interrupted: readonly TransferTaskSnapshot[]): void {
    const tasks = interrupted.filter(({ isDir }) => !isDir);
    if (!tasks.length) return;
    const isClean = this.needs.getPreviousCleanExit();
    // Stays undefined while the host has not answered, so that "not known" is not mistaken for an
    // unclean exit.
    const cleanExit = isClean === undefined ? undefined : text(isClean);
    this.needs.ringBuffer.record({
      priority: 'P0',
      kind: 'restart_interrupted',
      errorCategory: 'app_restart',
      detail: `count=${tasks.length} cleanExit=${cleanExit ?? 'unknown'}`,
    });
    const told = {
      result: 'failed',
      errorCategory: 'app_restart',
      errorCode: '0',
      stage: 'restart',
      triggerType: 'restart_rehydrate',
      cleanExit,
    } as const;
    if (tasks.length > mostInterrupted) {
      const uploads = tasks.filter(({ direction }) => direction === 'upload').length;
      // The summary covers both directions, so the two fields that depend on the direction are
      // taken out. What remains is the same whichever direction is asked for.
      const { speedLimited, parallelTasks, ...common } = this.commonFields('upload');
      this.dispatch('transfer_interrupted_summary', {
        ...common,
        ...told,
        eventId: newTelemetryEventId(),
        interruptedCount: text(tasks.length),
        uploadCount: text(uploads),
        downloadCount: text(tasks.length - uploads),
      });
      return;
    }
    // No attempt is running, so an attempt id is made from the task: task 'a' gets 'a#r'. The file
    // name goes along to the sanitizer because error messages may contain it.
    for (const { id, direction, name, totalBytes, loadedBytes, errorMessage } of tasks) {
      this.dispatch(`${direction}_interrupted`, {
        ...this.commonFields(direction),
        ...fileFields(name, totalBytes),
        ...told,
        eventId: newTelemetryEventId(),
        scene: direction === 'upload' ? 'normal' : 'disk',
        transferMode: 'unknown',
        attemptBucket: '1',
        hadFailure: 'true',
        journeyId: id,
        taskId: id,
        attemptId: `${id}#r`,
        errorMessage: sanitizeErrorMessage(errorMessage ?? undefined, [name]),
        sizeBytes: toIntString(totalBytes),
        transferredBytes: toIntString(loadedBytes),
      });
    }
  }

  /**
   * Leaves nothing of this account in memory for the next one. The ledger writes its pending
   * changes before it forgets them.
   */
  handleLogout(): void {
    this.needs.ledger.resetMemory();
    this.needs.ringBuffer.clear();
    this.modes.clear();
    this.inFlight.clear();
  }

  /**
   * Sends no event. It only leaves a mark in the ring buffer between the attempts around it.
   */
  recordEnvChange(kind: 'proxy_change' | 'net_change', detail: string): void {
    this.needs.ringBuffer.record({ priority: 'P0', kind, detail });
  }

  handleSystemPowerEvent(event: 'suspend' | 'resume'): void {
    this.needs.ringBuffer.record({ priority: 'P0', kind: `system_${event}`, detail: `power_${event}` });
    // The mark stays after the resume, until the attempt ends, so its result can tell that its
    // duration may include sleep. Attempts started after the suspend are not marked.
    if (event === 'suspend') for (const attempt of this.inFlight.values()) attempt.suspended = true;
  }

  /**
   * Calls emitEvent directly and not dispatch, so health events do not count themselves in
   * emitted.
   */
  private emitMonitorHealth(): void {
    const { context, getRuntimeHealth, ledger, emitEvent } = this.needs;
    const health = getRuntimeHealth();
    const { ledgerSize, settledBacklog } = ledger.getStats();
    emitEvent('monitor_health', {
      ...clientFieldsOf(context),
      eventId: newTelemetryEventId(),
      emitted: text(this.emitted),
      dropped: text(health.dropped),
      sendFail: text(health.sendFail),
      overflowBatches: text(this.modes.overflowBatches),
      unknownCategory: text(this.unknownCategory),
      invalidEnum: text(this.invalidEnum),
      oxwellReady: text(health.oxwellReady),
      sessionMinutes: text(Math.max(0, Math.round((Date.now() - this.startedAt) / 60_000))),
      ledgerSize: text(ledgerSize),
      settledBacklog: text(settledBacklog),
      offlineQueueDepth: text(health.offlineQueueDepth),
      offlineReplayed: text(health.offlineReplayed),
      offlineExpired: text(health.offlineExpired),
      offlineSkippedScope: text(health.offlineSkippedScope),
      offlineQueueActive: text(health.offlineQueueDepth > 0),
      offlineHasExpired: text(health.offlineExpired > 0),
      offlineHasSkipped: text(health.offlineSkippedScope > 0),
    });
  }

  /** Once for each journey, when it has ended. */
  private emitTaskSettled(entry: TransferJourneyEntry | undefined): void {
    // Lets callers hand over the ledger's answer as it is, including "not ended yet".
    if (!entry) return;
    const { direction, journeyId, batchId, hadFailure, interruptedByRestart, attemptCount } = entry;
    const { settledResult: result = 'unknown', scene, fileKind, fileExt, sizeBucket } = entry;
    const isSuccess = result === 'success';
    // A cancelled journey is told as user_cancel even if an earlier attempt left another category
    // in the entry.
    const category = result === 'cancelled' ? 'user_cancel' : (entry.lastErrorCategory ?? 'unknown');
    // A journey that failed once and then succeeded has hadFailure and recovered 'true' but
    // errorCategory 'none'. Scene and category are checked against the known values because the
    // entry may come from storage. The duration runs from the creation to the last touch, so for
    // an abandoned journey it leaves out the idle week.
    this.dispatch(`${direction}_task_settled`, {
      ...this.commonFields(direction),
      eventId: newTelemetryEventId(),
      journeyId,
      batchId,
      result,
      fileKind,
      fileExt,
      sizeBucket,
      scene: this.sceneOf(scene, direction),
      recovered: text(isSuccess && (hadFailure || interruptedByRestart)),
      hadFailure: text(hadFailure),
      interruptedByRestart: text(interruptedByRestart),
      attemptCount: text(attemptCount),
      attemptBucket: toAttemptBucket(attemptCount),
      errorCategory: isSuccess ? 'none' : this.allowed(category, errorCategories, 'unknown'),
      errorCode: isSuccess ? '0' : (entry.lastErrorCode ?? '0'),
      sizeBytes: toIntString(entry.sizeBytes),
      durationMs: toIntString(Math.max(0, entry.lastAttemptAt - entry.createdAt)),
    });
  }

  /**
   * Events other than monitor_health have to pass through here, or emitted and the count in modes
   * fall short.
   */
  private dispatch<Name extends TelemetryEventName>(name: Name, fields: TelemetryFieldsOf<Name>): void {
    this.emitted++;
    this.modes.countEvent();
    this.needs.emitEvent(name, fields);
  }

  private commonFields(direction: Direction) {
    const { context } = this.needs;
    // The getters are asked at each call, so an event carries the state at the moment it is told
    // and not at the attempt's start.
    return {
      ...clientFieldsOf(context),
      vipTier: context.getVipTier(),
      netOnline: context.getNetOnline(),
      proxyEnabled: context.getProxyEnabled(),
      speedLimited: context.getSpeedLimited(direction),
      parallelTasks: context.getParallelTasks(direction),
    };
  }

  /** Of every attempt: whose it is, and of what kind its file is. */
  private identityOf(attempt: TransferAttemptStarted | TransferAttemptResult | TransferAttemptCancelled) {
    const { direction, scene, triggerType, attemptSeq, journeyId, attemptId, taskId, batchId } = attempt;
    // Call it once for each handled attempt and reuse the answer: every call makes a new event id
    // and would count an unknown scene again.
    return {
      ...this.commonFields(direction),
      ...fileFields(attempt.fileName, attempt.fileSize),
      eventId: newTelemetryEventId(),
      scene: this.sceneOf(scene, direction),
      triggerType,
      attemptBucket: toAttemptBucket(attemptSeq),
      journeyId,
      attemptId,
      taskId,
      batchId,
    };
  }

  private classify(error: Parameters<typeof classifyTransferError>[0]) {
    const found = classifyTransferError(error);
    // A rising count in monitor_health shows that errors turn up which the classifier does not
    // know.
    if (found.errorCategory === 'unknown') this.unknownCategory++;
    return found;
  }

  /**
   * Bypasses classify, so an unknown category is not counted here; the stage replaces it. Two
   * stages decide the outcome whatever the error says. Otherwise an unknown error at pick_files
   * becomes local_io, and at another stage engine.
   */
  private classifyIntent(failure: TransferIntentFailure) {
    const { stage } = failure;
    const found = classifyTransferError(failure);
    if (stage === 'safebox_token') {
      return { ...found, result: 'blocked', errorCategory: 'safebox_locked' } as const;
    }
    if (stage === 'empty_folder') {
      return { ...found, result: 'blocked', errorCategory: 'file_limit' } as const;
    }
    if (found.errorCategory !== 'unknown') return found;
    return { ...found, errorCategory: stage === 'pick_files' ? 'local_io' : 'engine' } as const;
  }

  private sceneOf(scene: string, direction: Direction): TelemetryScene {
    return this.allowed(scene, scenes, direction === 'upload' ? 'normal' : 'disk');
  }

  private transferModeOf(mode: string | undefined): TelemetryTransferMode {
    // A missing mode is normal and does not count as invalid; only a value outside the list does.
    return mode === undefined ? 'unknown' : this.allowed(mode, transferModes, 'unknown');
  }

  /**
   * Keeps values outside the list out of events. The comparison is exact, and each miss is counted
   * for monitor_health before the fallback is used.
   */
  private allowed<Value extends string>(value: string, values: readonly Value[], otherwise: Value): Value {
    const found = values.find(each => each === value);
    if (found === undefined) this.invalidEnum++;
    return found ?? otherwise;
  }
}

/**
 * Picks the fields by name, so that the getters of the context do not end up in an event.
 */
const clientFieldsOf = (context: ClientFields) =>
  ({
    schemaVersion: '2',
    clientPlatform: context.clientPlatform,
    osArch: context.osArch || 'unknown',
    appVersion: context.appVersion || 'unknown',
    buildId: context.buildId || 'unknown',
    appEnv: context.appEnv,
    channel: context.channel,
    sdkVersion: context.sdkVersion,
  }) as const;

const journeyAttemptOf = (
  attempt: TransferAttemptStarted | TransferAttemptResult | TransferAttemptCancelled,
  scene: TelemetryScene,
): JourneyAttempt => {
  const { journeyId, taskId, direction, batchId, attemptSeq, fileName, fileSize } = attempt;
  return {
    journeyId,
    taskId,
    direction,
    batchId,
    attemptSeq,
    scene,
    sizeBytes: fileSize,
    ...fileFields(fileName, fileSize),
  };
};

/**
 * A status of 0 is left out, while an engine code of 0 is kept as '0'. Engine codes are rounded,
 * so 12.6 becomes '13', and NaN or a missing code gives undefined.
 */
const detailsOf = (diag: FailureDiag = {}) => ({
  xTraceId: sanitizeDiagToken(diag.xTraceId),
  downloadHost: toTelemetryHost(diag.downloadHost),
  uploadHost: toTelemetryHost(diag.uploadHost),
  downloadIp: sanitizeIpAddress(diag.downloadIp),
  httpStatus: diag.httpStatus ? toIntString(diag.httpStatus) : undefined,
  engineCode: Number.isFinite(diag.engineCode) ? String(Math.round(diag.engineCode!)) : undefined,
  osErrno: sanitizeDiagToken(diag.osErrno, 24),
});
