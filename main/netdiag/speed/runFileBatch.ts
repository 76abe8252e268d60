import {
  formatDiagRate,
  type UploadCaseResult,
  type UploadPhases,
  type UploadTestCase,
} from '../../../common/netDiag';
import type { CloudDir } from '../cloud';
import { explainError } from '../explainError';
import { scratchFiles } from '../scratch';
import { FilesAhead } from './FilesAhead';
import { RateMeter } from './RateMeter';
import { sendFile } from './sendFile';
import type { CaseOutcome, DriveCaseRun } from './UploadCaseRun';
import { unsentBytes } from './unsentBytes';

export const fileConcurrency = 10;
/** When nothing moves for so long, the line is dead: one slow answer of the service holds up only one of the files. */
const longestStillMs = 20_000;
const loggedFailures = 3;

export interface BatchFile {
  name: string;
  size: number;
  dir: CloudDir;
}

interface BatchOptions {
  files: readonly BatchFile[];
  /** How many files are written before they are needed. Where that is all of them, the clock waits for the last. */
  prefetch: number;
  /** The clock has begun already, as `performance.now()` tells it. */
  startedAt?: number;
  more?: Partial<UploadCaseResult>;
}

/** Many files, several at a time, each the whole way from its hashes to its place in the listing. */
export async function runFileBatch(run: DriveCaseRun, options: BatchOptions): Promise<CaseOutcome> {
  const { needs, test, scratch, sending, noteGrant, tell } = run;
  const { files, prefetch, startedAt, more } = options;
  const end = new AbortController();
  const signal = AbortSignal.any([needs.signal, end.signal]);
  const ahead = new FilesAhead(
    scratch,
    files.map(({ size }) => size),
    signal,
  );
  const counts = { filesDone: 0, filesFailed: 0, filesInstant: 0 };
  const times: (UploadPhases & { isInstant: boolean })[] = [];
  const notes: string[] = [];
  let host: string | undefined;
  let firstError: string | undefined;
  let isBroken = false;
  const meter = new RateMeter((bytes, liveBps) => {
    isBroken = meter.stillMs >= longestStillMs;
    if (isBroken) return end.abort();
    const message = `已完成 ${counts.filesDone}/${files.length} 个文件`;
    const etaMs = remainingTime(bytes, test, meter.elapsedMs);
    tell({ ...more, message, host, ...counts, etaMs, bytes, liveBps });
  }, unsentBytes);
  meter.stopWith(signal);

  /** False when the disk doesn't take the file. Then the test ends: no other file would fit. */
  const isWritten = async (index: number) => {
    try {
      await ahead.prepare(index, prefetch);
      return true;
    } catch (error) {
      if (!signal.aborted) notes.push(explainError(error));
      end.abort();
      return false;
    }
  };

  const sendOne = async (index: number) => {
    const file = files[index]!;
    let applied = { shaMs: 0, applyMs: 0 };
    let sendingSince = 0;
    let isInstant = false;
    try {
      await sendFile(sending, { ...file, path: ahead.pathOf(index) }, signal, {
        onApplied(answer, spent) {
          applied = spent;
          sendingSince = performance.now();
          isInstant = answer === 'instant';
          if (answer === 'instant') return;
          host ??= answer.host;
          noteGrant(answer);
        },
        onProgress(bytes, flowState) {
          meter.countFrame(flowState);
          meter.advance(index, bytes);
        },
      });
      const transferMs = isInstant ? 0 : Math.round(performance.now() - sendingSince);
      times.push({ ...applied, transferMs, isInstant });
      counts.filesDone++;
      if (isInstant) counts.filesInstant++;
      meter.end(index, isInstant ? 0 : file.size);
    } catch (error) {
      meter.end(index);
      if (signal.aborted) return;
      firstError ??= explainError(error);
      if (++counts.filesFailed <= loggedFailures) {
        needs.log('warn', `[${test.label}] ${file.name} 失败：${explainError(error)}`);
      }
    } finally {
      await scratchFiles.remove(ahead.pathOf(index)).catch(() => {});
    }
  };

  let next = 0;
  const work = async () => {
    while (next < files.length && !signal.aborted) {
      const index = next++;
      if (await isWritten(index)) await sendOne(index);
    }
  };
  let timer: NodeJS.Timeout | undefined;
  if (prefetch < files.length || (await isWritten(files.length - 1))) {
    meter.begin(startedAt);
    timer = setTimeout(() => {
      notes.push(`达到时长上限（${test.longestMs / 60_000} 分钟）`);
      end.abort();
    }, test.longestMs - meter.elapsedMs);
    await Promise.all(Array.from({ length: fileConcurrency }, work));
  }
  clearTimeout(timer);

  const measured = meter.stop();
  const { filesDone, filesFailed, filesInstant } = counts;
  const filesPerSec = measured.durationMs > 0 ? (filesDone / measured.durationMs) * 1000 : 0;
  const isStopped = needs.signal.aborted;
  if (isStopped && filesDone + filesFailed < files.length) notes.unshift('已停止');
  if (filesFailed) notes.push(`${filesFailed} 个失败：${firstError}`);
  if (filesInstant) notes.push(`${filesInstant} 个命中秒传`);
  const result = {
    ...more,
    ...measured,
    ...counts,
    host,
    filesPerSec,
    phases: averageTimings(times),
    highSpeedRatio: meter.highSpeedRatio,
    ...(firstError && { firstError }),
  };
  const isUnderWay = measured.bytes > 0 && !filesFailed && !isStopped;
  if (isBroken || (!filesDone && !isUnderWay)) {
    const reason = isBroken ? '传输途中断开' : (firstError ?? notes[0] ?? '未知原因');
    return isStopped
      ? { ...result, state: 'cancelled', message: '已停止' }
      : { ...result, state: 'fail', message: `上传失败：${reason}` };
  }
  const speed = `平均 ${formatDiagRate(measured.avgBps)}，每秒 ${filesPerSec.toFixed(1)} 个文件`;
  const noted = notes.length ? `（${notes.join('；')}）` : '';
  return { ...result, state: 'ok', message: `${filesDone}/${files.length} 个文件，${speed}${noted}` };
}

/** In milliseconds; null while nothing is known. */
function remainingTime(done: number, { totalBytes, longestMs }: UploadTestCase, elapsedMs: number) {
  if (done <= 0 || elapsedMs <= 0 || totalBytes <= done) return null;
  return Math.round(Math.min(((totalBytes - done) / done) * elapsedMs, longestMs - elapsedMs));
}

function averageTimings(files: readonly (UploadPhases & { isInstant: boolean })[]): UploadPhases | undefined {
  if (!files.length) return undefined;
  const average = (phase: keyof UploadPhases, of = files) =>
    of.length ? Math.round(of.reduce((sum, times) => sum + times[phase], 0) / of.length) : 0;
  return {
    shaMs: average('shaMs'),
    applyMs: average('applyMs'),
    transferMs: average(
      'transferMs',
      files.filter(({ isInstant }) => !isInstant),
    ),
  };
}
