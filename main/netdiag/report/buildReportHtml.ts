import { escapeHtml } from '../../../common/escapeHtml';
import {
  type ConnectivityReport,
  type DownloadTestReport,
  formatDiagDuration,
  formatDiagRate,
  formatDiagSize,
  type ReportShareRequest,
  tierNames,
  type UploadTestReport,
} from '../../../common/netDiag';
import {
  type Cell,
  conclusionBox,
  formatReportTime,
  keyValueTable,
  paragraph,
  reportSection,
  speedCurve,
  stateTag,
  table,
} from './reportPieces';

/** The product's light theme, as far as the page needs it. */
const style = `
  :root { color-scheme: light; --text: #152221; --text-soft: #465655; --line: #dde6e3; --ok: #2a7449; --ok-soft: #e3f1e8;
    --warn: #7f4f05; --warn-soft: #fcf0d8; --fail: #a92f2a; --fail-soft: #fbeae8; }
  * { box-sizing: border-box; }
  body { max-width: 860px; margin: 0 auto; padding: 32px 16px; background: #deeae6; color: var(--text); overflow-wrap: anywhere;
    font: 400 14px/20px "PingFang SC", "Microsoft YaHei UI", "Microsoft YaHei", "Noto Sans CJK SC", sans-serif; }
  h1 { margin: 0 0 8px; font-size: 24px; line-height: 32px; }
  h2 { margin: 0 0 12px; font-size: 16px; line-height: 24px; }
  p { margin: 0 0 12px; color: var(--text-soft); }
  section { margin: 16px 0; padding: 24px; border-radius: 12px; background: #fff; }
  .wide { overflow-x: auto; }
  table { width: 100%; margin: 0 0 12px; border-collapse: collapse; }
  th, td { padding: 8px; border-bottom: 1px solid var(--line); text-align: left; vertical-align: top; }
  th { color: var(--text-soft); font-weight: 400; white-space: nowrap; }
  .wide td:not(:first-child, :nth-last-child(2)) { white-space: nowrap; }
  .wide :is(td:first-child, td:nth-last-child(2)) { min-width: 112px; }
  .kv { max-width: 480px; }
  .kv th { width: 130px; }
  .tag { display: inline-block; padding: 0 8px; border-radius: 4px; white-space: nowrap; }
  .conclusion { padding: 12px; border-radius: 8px; color: var(--text); }
  .ok { background: var(--ok-soft); } .tag.ok { color: var(--ok); }
  .warn { background: var(--warn-soft); } .tag.warn { color: var(--warn); }
  .fail { background: var(--fail-soft); } .tag.fail { color: var(--fail); }
  svg { display: block; width: 100%; min-width: 120px; max-width: 220px; height: 44px; font-size: 9px; }
  polygon { fill: #0f585520; } polyline { fill: none; stroke: #0f5855; stroke-width: 1.5; }
`;

const times = (startedAt: number, finishedAt: number) =>
  `${formatReportTime(startedAt)} ~ ${formatReportTime(finishedAt)}（${formatDiagDuration(finishedAt - startedAt)}）`;

/** One page for whoever helps, without anything from outside. */
export function buildReportHtml(generatedAt: number, reports: ReportShareRequest): string {
  const { connectivity, upload, download } = reports;
  return `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Harbel网络诊断报告</title>
<style>${style}</style>
<h1>Harbel网络诊断报告</h1>
${paragraph(`生成时间：${formatReportTime(generatedAt)}`)}
${paragraph('本报告由Harbel客户端「网络诊断」生成，包含网络环境、账号基础信息与测速文件的名称，请仅分享给需要排查问题的人并妥善保管提取码。')}
${connectivity ? aboutConnectivity(connectivity) : ''}
${upload ? aboutUpload(upload) : ''}
${download ? aboutDownload(download) : ''}
<footer>${paragraph('Harbel客户端 · 网络诊断')}</footer>
</html>
`;
}

function aboutConnectivity({
  target,
  results,
  conclusion,
  startedAt,
  finishedAt,
}: ConnectivityReport): string {
  const rows = results.map(({ label, state, summary, elapsedMs }) => [
    label,
    { markup: stateTag(state) },
    summary,
    `${elapsedMs} ms`,
  ]);
  return reportSection(
    '连通性诊断',
    [
      `<p>诊断目标 <code>${escapeHtml(target)}</code> · ${times(startedAt, finishedAt)}</p>`,
      conclusionBox(conclusion),
      table(['检测项', '状态', '结果', '耗时'], rows),
    ].join(''),
  );
}

function aboutUpload(report: UploadTestReport): string {
  const { account, cases, comparison, cleanup, cancelled, startedAt, finishedAt } = report;
  const { totalSpace, usedSpace, serverUploadSpeedKBps: limit, highSpeedFlow } = account;
  const free = formatDiagSize(Math.max(0, totalSpace - usedSpace));
  const facts: [string, string][] = [
    ['账号', account.loggedIn ? tierNames[account.tier] : '未登录'],
    ['云端空间', totalSpace > 0 ? `剩余 ${free} / 共 ${formatDiagSize(totalSpace)}` : '-'],
    ['服务端上传限速', limit === undefined ? '-' : limit > 0 ? `${limit} KB/s` : '不限速'],
  ];
  if (highSpeedFlow) {
    const { used, total } = highSpeedFlow;
    facts.push(['极速上传流量', `已用 ${formatDiagSize(used)} / ${formatDiagSize(total)}`]);
  }
  const rows = cases.map(each => [
    each.label,
    { markup: stateTag(each.state) },
    each.fileCount ? `${grouped(each.filesDone)}/${grouped(each.fileCount)}` : '-',
    ...figuresOf(each),
  ]);
  return reportSection(
    '上传速度诊断',
    [
      paragraph(times(startedAt, finishedAt) + (cancelled ? ' · 已停止' : '')),
      keyValueTable(facts),
      conclusionBox(comparison.conclusion),
      table(['用例', '状态', '文件', '数据量', '耗时', '稳定速度', '说明', '速度曲线'], rows),
      paragraph(cleanup.message),
    ].join(''),
  );
}

function aboutDownload(report: DownloadTestReport): string {
  const { account, cases, comparison, cleanup, startedAt, finishedAt } = report;
  const { testFile, testFileGenerated, downloadHost } = account;
  const made = testFileGenerated ? '（自动生成，测试后已删除）' : '';
  const facts: [string, string][] = [
    ['账号', account.loggedIn ? tierNames[account.tier] : '未登录'],
    ['测试文件', testFile ? `${testFile.name}（${formatDiagSize(testFile.size)}）${made}` : '-'],
  ];
  if (downloadHost) facts.push(['下载节点', downloadHost]);
  const rows = cases.map(each => [
    `${each.source} · ${each.label}`,
    { markup: stateTag(each.state) },
    each.ttfbMs === null ? '-' : `${each.ttfbMs} ms`,
    ...figuresOf(each),
  ]);
  return reportSection(
    '下载速度诊断',
    [
      paragraph(times(startedAt, finishedAt)),
      keyValueTable(facts),
      conclusionBox(comparison.conclusion),
      table(['用例', '状态', '首包', '数据量', '耗时', '稳定速度', '说明', '速度曲线'], rows),
      cleanup ? paragraph(`${cleanup.message}；下载数据只计数、未写入本地`) : '',
    ].join(''),
  );
}

interface CaseFigures {
  state: string;
  bytes: number;
  durationMs: number;
  steadyBps: number;
  message: string;
  samples: number[];
}

const figuresOf = ({ state, bytes, durationMs, steadyBps, message, samples }: CaseFigures): Cell[] => [
  formatDiagSize(bytes),
  formatDiagDuration(durationMs),
  state === 'ok' ? formatDiagRate(steadyBps) : '-',
  message,
  { markup: speedCurve(samples) },
];

const grouped = (count: number) => count.toLocaleString('en-US');
