/*
 * Decides whether a transfer is really done: the file is read back, compared with the expected
 * size and digest, and only then reported. verify keeps its AbortController in
 * record.verifyingFile, and that field tells after a wait whether the result still counts. confirm
 * handles a fresh file, a complete checkpoint still to be published, or a target that was there
 * already. A failure becomes a Fault, and a mismatch may also remove the wrong file. Replaced
 * originals are put back after a failure and dropped after a success, while a watchdog ends a
 * check that stalls.
 */
import type { BigIntStats } from 'node:fs';
import type { FailureReason } from '../../../common/hostFailure';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { HashThreads } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { Monitor } from '../../monitor/Monitor';
import { DownloadTargetError, eventWords, osErrnoOf } from '../failures';
import { StallWatchdog } from '../StallWatchdog';
import { isSmallFile } from '../smallFile';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import { archiveCheckpoint, finishCheckpointArchive } from './archiveCheckpoint';
import {
  checkpointInTheWay,
  checkpointPathsOf,
  filesUnchanged,
  lookAt,
  targetChangedInCheck,
} from './checkpointFiles';
import { sha1Of } from './checkpointVersion';
import type { DownloadRecord } from './DownloadRecord';
import { removePartialFiles } from './discardCheckpoint';
import { fullFileStamp } from './fileMarks';
import { publishCheckpoint } from './publishCheckpoint';
import type { ReplacedOriginals } from './ReplacedOriginals';
import { assertRecordedDestination } from './recordedDestination';
import { removeArchives } from './removeArchives';
import { type RemovalOutcome, removeMismatchedOutput } from './removeMismatchedOutput';
import { DownloadVerifyMismatchError, type SavedFileCheck } from './SavedFileCheck';

const log = createMainLogger('download-service');

type EndEvent = Exclude<TransferEngineEvent, { type: 'process' }>;

/** What is wrong with a file. */
interface Fault {
  ret: number;
  reason: FailureReason;
  osErrno?: string;
  /**
   * Set only for the quarantined outcome, with the path where the wrong file still lies.
   */
  retainedInvalidOutputPath?: string;
}

interface Needs {
  hashThreads: Pick<HashThreads, 'readBack'>;
  fileCheck: SavedFileCheck;
  /** Delivers the one event that ends a download. */
  finish(record: DownloadRecord, event: EndEvent): void;
  /** Stops whatever still works on the download's files. */
  stopNativeTask(record: DownloadRecord): void;
  originals: ReplacedOriginals;
  monitor: Monitor;
}

/** Says whether a download is done: only once its file has been read back and is what the cloud has. */
export class DownloadVerifier {
  constructor(private readonly needs: Needs) {}

  /** Ends with the download's event, or with none when it was stopped meanwhile. */
  async verify(record: DownloadRecord): Promise<void> {
    const run = new AbortController();
    const since = performance.now();
    // NativeTasks.stop aborts this controller and clears the field, so comparing the field with
    // run tells a live check from one that was stopped or replaced.
    record.verifyingFile = run;
    record.watchdog?.dispose();
    const watchdog = new StallWatchdog({ onTimeout: () => this.giveUp(record, run) });
    const onProgress = (bytes: number) => watchdog.advance(bytes);
    let found: { size: number } | Fault;
    try {
      found = { size: await this.confirm(record, run.signal, onProgress) };
    } catch (error) {
      // Whoever aborted the run has dealt with the download: giveUp delivers its own event, and a
      // stop wants none.
      if (run.signal.aborted) return;
      found = await this.faultOf(record, error, run.signal);
    } finally {
      watchdog.dispose();
    }
    // The waits above leave room for a stop after the result was settled. An event sent then would
    // end a download that has moved on.
    if (run.signal.aborted || record.verifyingFile !== run) return;
    // finish is called detached from needs, so its implementation must not rely on `this`.
    const { originals, finish } = this.needs;
    if ('reason' in found) {
      finish(record, failedCheck(found, await originals.putBack(record)));
      return;
    }
    this.noteDuration(record, performance.now() - since);
    record.placedFile = undefined; // from now on it is the user's
    await originals.drop(record);
    if (record.reuseTarget) await removeArchives(record);
    finish(record, { type: 'done', data: { file_size: found.size }, ttfbMs: record.firstByteMs });
  }

  /** Answers the size of the file. */
  private async confirm(
    record: DownloadRecord,
    signal: AbortSignal,
    onProgress: (bytes: number) => void,
  ): Promise<number> {
    const { downloadInfo } = record.createParams;
    const { fileSize } = downloadInfo;
    const sha1 = sha1Of(downloadInfo);
    const { completeCheckpoint: checkpoint, reconcileExisting, targetPath } = record;
    if (reconcileExisting) await this.needs.originals.find(record);
    // Without a digest nothing can prove that bytes from an earlier run belong to this file, so
    // they are refused. A fresh download without one goes on, with sha1 undefined.
    if ((reconcileExisting || checkpoint) && !sha1) {
      throw new DownloadTargetError('check/unknown-file', TransferErrorCode.VERIFY_TARGET_CHANGED);
    }
    assertRecordedDestination(record);
    const isNew = !reconcileExisting && !checkpoint;
    // The quick way for small files. A false answer is no failure yet: the full check below runs
    // and finds the reason.
    if (isNew && sha1 && isSmallFile(downloadInfo) && (await this.isAsWanted(record, sha1))) {
      assertRecordedDestination(record);
      return fileSize;
    }
    // The engine's own read-back describes what it has just written, so it is handed on for a
    // fresh file only.
    const readBack = isNew ? record.readBack : undefined;
    // A fileSize of 0 becomes undefined, so the check is given no size to expect instead of an
    // empty file.
    const expected = { size: fileSize || undefined, sha1, record, signal };
    const { fileCheck } = this.needs;
    // A complete checkpoint is checked where it lies, before anything is published to the target.
    const written = checkpoint?.files[0].filePath ?? targetPath;
    const found = lookAt(written);
    if (isNew) record.placedFile = found;
    const verified = await fileCheck.check(written, { ...expected, found, readBack, onProgress });
    // The check may end normally although the run was aborted meanwhile; nothing may be published
    // after that.
    signal.throwIfAborted();
    assertRecordedDestination(record);
    if (checkpoint) {
      // Progress counts on through three passes, so the watchdog sees growing numbers. With
      // fileSize 100, reading the checkpoint gives 0 to 100, 40 bytes copied give 140, and 40
      // bytes of the copy checked give 240.
      const publication = publishCheckpoint(record, checkpoint, verified, {
        signal,
        onProgress: copied => onProgress(fileSize + copied),
        checkCopy: () =>
          fileCheck.check(targetPath, {
            ...expected,
            onProgress: checked => onProgress(2 * fileSize + checked),
          }),
      });
      // Settles to true on success and failure alike, because NativeTasks.stop only needs to know
      // that publishing is over. The await below still throws the error.
      const ended = () => true;
      record.localPublication = publication.then(ended, ended);
      await publication;
    } else if (reconcileExisting) {
      await this.tidyCheckpoint(record, verified);
    }
    return Number(verified.size);
  }

  /** Nearly all small files are. What is wrong with the others is found out at leisure. */
  private async isAsWanted(record: DownloadRecord, sha1: string): Promise<boolean> {
    const { targetPath, createParams, downloadOverwriteIdentity } = record;
    // A guarded overwrite takes the full check.
    if (downloadOverwriteIdentity !== undefined) return false;
    const reading = this.needs.hashThreads.readBack(targetPath);
    // Set before the read has ended, as a promise of the version that is read, so the record
    // refers to the file during the wait too.
    record.placedFile = reading.then(content => content?.version);
    const content = await reading;
    // The version's size is a bigint, and 9n === 9 is false, hence the conversion.
    return content?.sha1 === sha1 && content.version.size === BigInt(createParams.downloadInfo.fileSize);
  }

  /** The target was there already, as an earlier run has left it between two steps. */
  private async tidyCheckpoint(record: DownloadRecord, verified: BigIntStats): Promise<void> {
    const work = record.recordedDestination?.target.checkpointWork;
    const publishedStamp = fullFileStamp(verified);
    // The work is closed by the stamp of the published file, so without a stamp it can't go on.
    if (work && !publishedStamp) throw checkpointInTheWay();
    if (work?.kind === 'publish') {
      archiveCheckpoint(record, work.files, { publishedStamp });
    } else if (work?.publishedStamp !== undefined) {
      // The target matches the cloud but isn't the file that the earlier run noted as published,
      // so its archive isn't finished on that evidence.
      if (work.publishedStamp !== publishedStamp) throw targetChangedInCheck();
      finishCheckpointArchive(record, work);
    } else if (!work) {
      // The engine was ended before it could remove its other name for the same file, or what belongs to it.
      const data = lookAt(checkpointPathsOf(record)[0]!);
      // Equal device and inode mean two names for one file. An inode of 0n identifies nothing and
      // must not count as a match. If another file lies at the checkpoint path, nothing is
      // removed.
      const isSame = data?.ino !== 0n && data?.dev === verified.dev && data.ino === verified.ino;
      if (!data || isSame) await removePartialFiles(record);
    }
  }

  private async faultOf(record: DownloadRecord, error: unknown, signal: AbortSignal): Promise<Fault> {
    const refusal = error instanceof DownloadTargetError ? error : undefined;
    const code = osErrnoOf(error);
    log.error(`[download] saved file verification failed: ${code ?? 'invalid_saved_file'}`);
    // The refusal's own code wins, then the system error, then the general code. ENOENT without a
    // refusal gives VERIFY_NO_FILE.
    const ret =
      refusal?.errorCode ??
      (code === 'ENOENT' ? TransferErrorCode.VERIFY_NO_FILE : mapOsErrorToTransferCode(code)) ??
      TransferErrorCode.VERIFY_TARGET_CHANGED;
    const reason: FailureReason = { code: refusal?.code ?? 'check/unreadable' };
    const isMismatch = error instanceof DownloadVerifyMismatchError;
    const removal = isMismatch ? await this.removeMismatch(record, error, signal) : undefined;
    // Spread last, so that the outcome of the removal can replace ret and reason.
    return { ret, reason, osErrno: code || undefined, ...(removal && afterRemoval(removal, reason)) };
  }

  /** Nothing for a file that this download has not written. */
  private async removeMismatch(
    record: DownloadRecord,
    { verifiedVersion }: DownloadVerifyMismatchError,
    signal: AbortSignal,
  ): Promise<RemovalOutcome | undefined> {
    if (record.reconcileExisting) return undefined;
    const checkpoint = record.completeCheckpoint;
    // The checkpoint goes only if no recorded work refers to it and its files are unchanged. The
    // fault keeps its first reason either way, as undefined is answered.
    if (checkpoint) {
      // Kept, it would fail every later attempt in the same way.
      const isOurs = !record.recordedDestination?.target.checkpointWork && filesUnchanged(checkpoint.files);
      if (isOurs) await removePartialFiles(record);
      return undefined;
    }
    const removal = await removeMismatchedOutput(record.targetPath, verifiedVersion, signal);
    // Partial files stay when the output had changed or couldn't be removed.
    if (removal.state === 'removed' || removal.state === 'quarantined') await removePartialFiles(record);
    return removal;
  }

  private noteDuration({ createParams }: DownloadRecord, milliseconds: number): void {
    if (isSmallFile(createParams.downloadInfo))
      this.needs.monitor.recordTransferPerf('download', 'smallVerify', milliseconds);
  }

  /** A disk that answers nothing any more would hold the download for ever. */
  private giveUp(record: DownloadRecord, run: AbortController): void {
    // The timer may fire for a run that was stopped or replaced, which has no say any more.
    if (record.verifyingFile !== run) return;
    // Aborting comes before finish, so that verify, once its wait ends, returns silently and the
    // download gets a single event.
    run.abort();
    if (record.localPublication) this.needs.stopNativeTask(record);
    log.error('[download] saved file verification stalled');
    const stalled: Fault = { ret: TransferErrorCode.WATCHDOG_IDLE, reason: { code: 'check/stalled' } };
    // putBack isn't tried here; the event names recoveryPath if there is one.
    this.needs.finish(record, failedCheck(stalled, record.recoveryPath));
  }
}

/** `keptAt` is where the file lies that the download has replaced, if it couldn't be put back. */
function failedCheck({ reason, ...fault }: Fault, keptAt: string | undefined): EndEvent {
  // The first reason is wrapped, not lost: check/stalled becomes the `reason` value inside
  // check/original-kept, next to the path.
  const whole: FailureReason =
    keptAt === undefined ? reason : { code: 'check/original-kept', values: { reason, path: keptAt } };
  return { type: 'fail', error: { ...fault, ...eventWords('check/failed', { reason: whole }) } };
}

/** What becomes of the fault when the wrong file could not simply be removed. */
function afterRemoval(removal: RemovalOutcome, reason: FailureReason): Partial<Fault> {
  switch (removal.state) {
    case 'quarantined': {
      const { path } = removal;
      return { retainedInvalidOutputPath: path, reason: { code: 'check/wrong-file-kept', values: { path } } };
    }
    // Something else was found in place of the checked file, so the code changes too, not just the
    // reason.
    case 'changed': {
      const { preservedPath: path } = removal;
      return {
        ret: TransferErrorCode.VERIFY_TARGET_CHANGED,
        reason: path ? { code: 'check/changed-and-kept', values: { path } } : { code: 'check/changed' },
      };
    }
    case 'retained':
      return { reason: { code: 'check/not-removed', values: { reason } } };
    // A plain removal adds nothing, and the mismatch itself stays the reason.
    default:
      return {};
  }
}
