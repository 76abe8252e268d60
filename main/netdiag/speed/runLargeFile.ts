import path from 'node:path';
import { giveUpAfter } from '../../../common/limit';
import { formatDiagRate, type UploadPhases } from '../../../common/netDiag';
import { explainError } from '../explainError';
import { scratchFiles } from '../scratch';
import { steadyMs } from './computeRateStats';
import { RateMeter } from './RateMeter';
import { sendFile } from './sendFile';
import type { CaseOutcome, DriveCaseRun } from './UploadCaseRun';
import { unsentBytes } from './unsentBytes';

/** One file, for as long as it takes to see a steady speed. */
export async function runLargeFile(run: DriveCaseRun): Promise<CaseOutcome> {
  const { needs, test, scratch, dir, sending, noteGrant, tell } = run;
  const { signal } = needs;
  const name = 'large.bin';
  const file = path.join(scratch, name);
  await scratchFiles.writeRandomFile(file, test.totalBytes, signal);

  const end = new AbortController();
  let stopLimit: (() => void) | undefined;
  let host: string | undefined;
  let phases: UploadPhases | undefined;
  let sendingSince = 0;
  let isDone = false;
  let failure: string | undefined;
  const meter = new RateMeter(
    (bytes, liveBps) => tell({ message: '上传中…', host, bytes, liveBps }),
    unsentBytes,
  );
  const all = AbortSignal.any([signal, end.signal]);
  meter.stopWith(all);
  try {
    await sendFile(sending, { path: file, name, dir }, all, {
      onApplied(answer, times) {
        phases = { ...times, transferMs: 0 };
        sendingSince = performance.now();
        if (answer === 'instant') return;
        host = answer.host;
        noteGrant(answer);
      },
      onProgress(bytes, flowState) {
        stopLimit ??= giveUpAfter(test.longestMs, () => end.abort());
        meter.begin();
        meter.countFrame(flowState);
        meter.advance(name, bytes);
        if (bytes >= test.totalBytes) void meter.stopAt(test.totalBytes);
      },
    });
    isDone = true;
    meter.advance(name, host ? test.totalBytes : 0);
  } catch (error) {
    if (!signal.aborted && !end.signal.aborted) failure = explainError(error);
  }
  stopLimit?.();
  const measured = meter.stop();
  if (phases && host) phases.transferMs = Math.round(performance.now() - sendingSince);
  const { highSpeedRatio } = meter;
  const figures = { ...measured, highSpeedRatio, host, phases, ...(failure && { firstError: failure }) };
  if (isDone && !host) {
    const message = '命中秒传，未产生真实上传（测试数据被去重）';
    return { ...figures, state: 'fail', message, filesInstant: 1 };
  }
  const { bytes, durationMs, steadyBps, peakBps } = measured;
  if (!steadyBps && signal.aborted) return { ...figures, state: 'cancelled', message: '已停止' };
  if (!steadyBps || (meter.isDead && !isDone)) {
    const reason = failure ?? (bytes ? '传输途中断开' : '未发出数据');
    return { ...figures, state: 'fail', message: `上传失败：${reason}` };
  }
  const message = [
    isDone ? '已传完' : `计时 ${Math.round(durationMs / 1000)} 秒`,
    `：稳定 ${formatDiagRate(steadyBps)}，峰值 ${formatDiagRate(peakBps)}`,
    durationMs < steadyMs ? '（上传时长不足 2.5 秒，结果仅供参考）' : '',
    failure ? `；中途失败：${failure}` : '',
  ].join('');
  return { ...figures, state: 'ok', message, filesDone: isDone ? 1 : 0 };
}
