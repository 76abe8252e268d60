import {
  type DiagConclusion,
  type DownloadCaseResult,
  type DownloadComparison,
  formatDiagPercent,
  formatDiagRate,
} from '../../../common/netDiag';
import { steadyMs } from './computeRateStats';

/** Below this a line counts as slow. */
export const slowBps = 2 ** 20;

/** From this share of others' speed on, ours is good. */
export const fairRatio = 0.6;

/** Of our speed to others'; null where nobody can tell who is slow. A short measurement can only show that all is well. */
export function ratioOf(
  ownBps: number | null,
  othersBps: number | null,
  own?: { durationMs: number },
): number | null {
  if (!own || !ownBps || !othersBps) return null;
  const ratio = ownBps / othersBps;
  const isGood = ratio >= fairRatio && Math.max(ownBps, othersBps) >= slowBps;
  return isGood || own.durationMs >= steadyMs ? ratio : null;
}

export const tooShort = '测得时间不足 2.5 秒，无法判断速度是否受限';

/** Where the network has failed amid a case. Other reasons say by themselves what is missing. */
export const adviceAfter = (result?: { state: string; host?: string }) =>
  result?.state === 'fail' && result.host ? '。建议：稍后重试；仍失败时用「连通性诊断」查找原因' : '';

/** Whether slow downloads come from the service or from the line. */
export function compareDownload(results: readonly DownloadCaseResult[]): DownloadComparison {
  const best = (wanted: (result: DownloadCaseResult) => boolean) => {
    const rates = results
      .filter(result => result.state === 'ok' && wanted(result))
      .map(({ steadyBps }) => steadyBps);
    return Math.max(0, ...rates) || null;
  };
  const harbelBps = best(({ id }) => id === 'hb-current');
  const harbelSingleBps = best(({ id }) => id === 'hb-single');
  const bandwidthBps = best(({ group }) => group === 'third-party');
  const thirdPartySingleBps = best(({ group, concurrency }) => group === 'third-party' && concurrency === 1);
  const current = results.find(({ id }) => id === 'hb-current');
  const ratio = ratioOf(harbelBps, bandwidthBps, current);
  const rates = { harbelBps, harbelSingleBps, bandwidthBps, thirdPartySingleBps, ratio };
  return { ...rates, conclusion: concludeDownload(rates, current) };
}

function concludeDownload(
  rates: Omit<DownloadComparison, 'conclusion'>,
  current: DownloadCaseResult | undefined,
): DiagConclusion {
  const { harbelBps, harbelSingleBps, bandwidthBps, thirdPartySingleBps, ratio } = rates;
  if (!harbelBps) {
    const state = current?.state === 'skip' ? 'warn' : 'fail';
    const text = `Harbel下载测速未完成：${current?.message || '未知原因'}`;
    return { state, text: text + adviceAfter(current) };
  }
  const own = `Harbel下载 ${formatDiagRate(harbelBps)}`;
  if (!bandwidthBps) return { state: 'warn', text: `${own}；第三方资源测速失败，无法与第三方参考对比` };
  if (ratio === null) return { state: 'warn', text: `${own}；${tooShort}` };
  const line = formatDiagRate(bandwidthBps);
  // Others' servers may be slow by themselves.
  if (Math.max(harbelBps, bandwidthBps) < slowBps) {
    const advice = '下载带宽可能受限（单连接也只用到线路的一部分）';
    return { state: 'warn', text: `第三方单连接下载最快仅约 ${line}，${advice}；${own}` };
  }
  if (ratio > 1) {
    const why = `多连接叠加超过了单连接可用速度，本机下载带宽不低于 ${formatDiagRate(harbelBps)}，下载链路正常`;
    return { state: 'ok', text: `${own}，超过第三方单连接参考（约 ${line}）——${why}` };
  }
  const share = formatDiagPercent(ratio);
  if (ratio >= fairRatio) {
    return { state: 'ok', text: `${own}，达到第三方单连接参考（约 ${line}）的 ${share}，下载链路正常` };
  }
  if (harbelSingleBps && thirdPartySingleBps && harbelSingleBps < thirdPartySingleBps / 2) {
    const single = `单连接 ${formatDiagRate(harbelSingleBps)}，仅为第三方单连接（${formatDiagRate(thirdPartySingleBps)}）的 ${formatDiagPercent(harbelSingleBps / thirdPartySingleBps)}`;
    return { state: 'warn', text: `Harbel下载节点到本机的链路较慢：${single}；可尝试切换网络或稍后重试` };
  }
  return { state: 'warn', text: `${own}，为第三方单连接参考（约 ${line}）的 ${share}，未能充分利用带宽` };
}
