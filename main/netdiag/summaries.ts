import {
  type CheckState,
  type ConnectivityReport,
  type DownloadTestReport,
  formatDiagPercent,
  formatDiagRate,
  tierNames,
  type UploadTestReport,
} from '../../common/netDiag';

/** What the history says of a run, in one line. */

export function summarizeConnectivity({ target, results, conclusion }: ConnectivityReport): string {
  const count = (state: CheckState) => results.filter(result => result.state === state).length;
  const counts = `${count('ok')} 通过 / ${count('warn')} 警告 / ${count('fail')} 失败 / ${count('skip')} 跳过`;
  return `连通性（${target}）：${counts} — ${conclusion.text}`;
}

export function summarizeUpload({ account, comparison, cancelled }: UploadTestReport): string {
  const { harbelBps, folderBps, bandwidthBps, conclusion } = comparison;
  const parts = [
    `大文件 ${formatDiagRate(harbelBps)}（${tierNames[account.tier]}）`,
    ...(folderBps === null ? [] : [`文件夹 ${formatDiagRate(folderBps)}`]),
    `第三方参考 ${formatDiagRate(bandwidthBps)}`,
  ];
  return `上传速度：${parts.join(' / ')}${cancelled ? '（已停止）' : ''} — ${conclusion.text}`;
}

export function summarizeDownload({ account, comparison }: DownloadTestReport): string {
  const { harbelBps, bandwidthBps, ratio, conclusion } = comparison;
  const parts = [
    `Harbel ${formatDiagRate(harbelBps)}（${tierNames[account.tier]}）`,
    `第三方最佳 ${formatDiagRate(bandwidthBps)}`,
    ...(ratio === null ? [] : [`占比 ${formatDiagPercent(ratio)}`]),
  ];
  return `下载速度：${parts.join(' / ')} — ${conclusion.text}`;
}
