import { escapeHtml } from '../../../common/escapeHtml';
import { formatDiagRate } from '../../../common/netDiag';

const stateNames: Record<string, string> = {
  ok: '正常',
  warn: '警告',
  fail: '失败',
  skip: '跳过',
  cancelled: '已停止',
  running: '进行中',
};

export const formatReportTime = (time: number): string => new Date(time).toLocaleString('zh-CN');

const colourOf = (state: string) => (state === 'ok' || state === 'warn' ? state : 'fail');

export const stateTag = (state: string): string =>
  `<span class="tag ${colourOf(state)}">${escapeHtml(stateNames[state] ?? state)}</span>`;

/** The body is markup. */
export const reportSection = (title: string, body: string): string =>
  `<section><h2>${escapeHtml(title)}</h2>${body}</section>`;

export const paragraph = (text: string): string => `<p>${escapeHtml(text)}</p>`;

export const conclusionBox = ({ state, text }: { state: string; text: string }): string =>
  `<p class="conclusion ${colourOf(state)}">${stateTag(state)} ${escapeHtml(text)}</p>`;

export const keyValueTable = (pairs: readonly [string, string][]): string =>
  `<table class="kv">${pairs.map(([key, value]) => `<tr><th>${escapeHtml(key)}</th><td>${escapeHtml(value)}</td></tr>`).join('')}</table>`;

/** A text, or what is markup already. */
export type Cell = string | { markup: string };

export function table(heads: readonly string[], rows: readonly Cell[][]): string {
  const inCell = (cell: Cell) => `<td>${typeof cell === 'object' ? cell.markup : escapeHtml(cell)}</td>`;
  const head = heads.map(name => `<th>${name}</th>`).join('');
  const body = rows.map(cells => `<tr>${cells.map(inCell).join('')}</tr>`).join('');
  return `<div class="wide"><table><thead><tr>${head}</tr></thead><tbody>${body}</tbody></table></div>`;
}

/** One rate each half second. Nothing where there is no line to draw. */
export function speedCurve(samples: readonly number[]): string {
  const highest = Math.max(...samples);
  if (samples.length < 2 || highest <= 0) return '';
  const points = samples.map((value, at) => {
    const x = 3 + (at / (samples.length - 1)) * 194;
    const y = 41 - (value / highest) * 28;
    return `${x.toFixed(1)},${y.toFixed(1)}`;
  });
  const line = points.join(' ');
  const name = `峰 ${formatDiagRate(highest)}`;
  return `<svg role="img" aria-label="速度曲线" viewBox="0 0 200 44" preserveAspectRatio="none"><polygon points="3,41 ${line} 197,41"/><polyline points="${line}"/><text x="4" y="10">${name}</text></svg>`;
}
