import {
  type AccountTier,
  type CheckState,
  type DownloadComparison,
  formatDiagDuration,
  formatDiagRate,
  formatDiagSize,
  tierNames,
  type UploadCaseResult,
  type UploadComparison,
  type UploadTestCase,
} from '../../common/netDiag';

// This page speaks Chinese in both languages, as the reports for support do that it shows.

export const formatSize = formatDiagSize;

export const formatRate = (bps: number | null | undefined) => (bps && bps > 0 ? formatDiagRate(bps) : '-');

/** As a provider advertises a line; nothing without a rate. */
export const formatLineSpeed = (bps: number | null) =>
  bps && bps > 0 ? `${((bps * 8) / 1e6).toFixed(1)} Mbps` : '';

export function formatDuration(ms: number | null | undefined): string {
  if (!ms) return '-';
  const minutes = Math.floor(Math.round(ms / 1000) / 60);
  return minutes < 60 ? formatDiagDuration(ms) : `${Math.floor(minutes / 60)} 小时 ${minutes % 60} 分`;
}

/** What an upload test still takes at the speed of its last cases; nothing before the first has ended, or after all. */
export function remainingMs(
  cases: readonly UploadTestCase[],
  results: ReadonlyMap<string, UploadCaseResult>,
): number | undefined {
  const ended = [...results.values()].filter(({ state, avgBps }) => state === 'ok' && avgBps > 0);
  const bps = ended.at(-1)?.avgBps;
  if (!bps) return undefined;
  const left = cases
    .map(({ id, totalBytes, longestMs }) => {
      const { state = 'running', etaMs } = results.get(id) ?? {};
      return state === 'running' ? Math.min(longestMs, etaMs ?? (totalBytes / bps) * 1000) : 0;
    })
    .reduce((sum, ms) => sum + ms, 0);
  return left || undefined;
}

export const formatCount = (count: number) => count.toLocaleString('zh-CN');
export const formatDate = (time: number) => new Date(time).toLocaleDateString('zh-CN');
export const formatTime = (time: number) => new Date(time).toLocaleTimeString('zh-CN');
export const formatDateAndTime = (time: number) => new Date(time).toLocaleString('zh-CN');
const secondsBetween = ({ startedAt, finishedAt }: { startedAt: number; finishedAt: number }) =>
  Math.round((finishedAt - startedAt) / 1000);
export const formatSeconds = (run: { startedAt: number; finishedAt: number }) => `${secondsBetween(run)} 秒`;

/** Where nobody knows what the line carries, a speed is neither good nor bad. */
export function speedTitle(way: '上传' | '下载', comparison: DownloadComparison | UploadComparison): string {
  const { harbelBps, ratio, conclusion } = comparison;
  if (harbelBps === null) return '测速未完成';
  if (ratio === null) return '测速结果仅供参考';
  return `${way}速度${conclusion.state === 'ok' ? '正常' : '受限'}`;
}

export const checkStates: Readonly<Record<CheckState, { word: string; mark: string }>> = {
  pending: { word: '待检测', mark: '○' },
  running: { word: '检测中', mark: '◌' },
  ok: { word: '正常', mark: '✓' },
  warn: { word: '警告', mark: '!' },
  fail: { word: '异常', mark: '✕' },
  skip: { word: '跳过', mark: '–' },
};

export const caseStates: Readonly<Record<UploadCaseResult['state'] | 'pending', string>> = {
  pending: '待测',
  running: '测速中',
  ok: '完成',
  fail: '失败',
  skip: '跳过',
  cancelled: '已停止',
};

export function accountText(account: { loggedIn: boolean; tier: AccountTier; vipEndTime: number }): string {
  const { loggedIn, tier, vipEndTime } = account;
  if (!loggedIn) return '未登录';
  return tierNames[tier] + (vipEndTime > 0 ? `（到期 ${formatDate(vipEndTime)}）` : '');
}
