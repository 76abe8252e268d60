import { giveUpAfter } from '../../../common/limit';
import { formatDiagRate } from '../../../common/netDiag';
import { explainError } from '../explainError';
import { steadyMs } from './computeRateStats';
import { postRandomBody } from './postRandomBody';
import { RateMeter } from './RateMeter';
import type { CaseOutcome, UploadCaseRun } from './UploadCaseRun';
import { unsentBytes } from './unsentBytes';

const firstByteMs = 10_000;
const postSize = 25 * 2 ** 20;

/** What the line carries to somebody else's server: one connection, one request after the other. */
export async function runOutsideUpload({ test, needs, tell }: UploadCaseRun): Promise<CaseOutcome> {
  const { config, signal } = needs;
  const end = new AbortController();
  const meter = new RateMeter((bytes, liveBps) => tell({ bytes, liveBps }), unsentBytes);
  const all = AbortSignal.any([signal, end.signal]);
  meter.stopWith(all);
  let stopLimit = giveUpAfter(firstByteMs, () => end.abort());
  let failure = '';
  let isSending = false;
  let isAccepted = false;
  const send = async () => {
    while (!all.aborted) {
      const post = {};
      let sent = 0;
      const status = await postRandomBody(`${config.netdiag.speedTest}/__up`, postSize, all, bytes => {
        if (!isSending) {
          isSending = true;
          stopLimit();
          stopLimit = giveUpAfter(test.longestMs, () => end.abort());
          meter.begin();
        }
        sent += bytes;
        meter.advance(post, sent);
      });
      meter.end(post, sent);
      if (status >= 400) throw new Error(`HTTP ${status}`);
      isAccepted = true;
    }
  };
  const over = new Promise<void>(resolve => {
    all.addEventListener('abort', () => resolve(), { once: true });
  });
  const sending = send().catch(error => {
    if (!signal.aborted && !end.signal.aborted) failure = explainError(error);
  });
  await Promise.race([sending, over]);
  stopLimit();
  end.abort();
  const measured = meter.stop();
  const { bytes, durationMs, steadyBps, peakBps } = measured;
  // Some bytes leave this machine also when the server refuses at once. They tell nothing of the line.
  const isRefused = failure && !isAccepted && durationMs < steadyMs;
  if (bytes && !isRefused && !meter.isDead) {
    const message = `稳定 ${formatDiagRate(steadyBps)}，峰值 ${formatDiagRate(peakBps)}`;
    return { ...measured, state: 'ok', message };
  }
  if (signal.aborted) return { ...measured, state: 'cancelled', message: '已停止' };
  return {
    ...measured,
    state: 'fail',
    message: `上行测速失败：${failure || (bytes ? '传输途中断开' : '未发出数据')}`,
  };
}
