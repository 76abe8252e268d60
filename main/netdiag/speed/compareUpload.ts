import {
  type DiagConclusion,
  formatDiagPercent,
  formatDiagRate,
  type UploadCaseId,
  type UploadCaseResult,
  type UploadComparison,
  type UploadTestAccount,
} from '../../../common/netDiag';
import { adviceAfter, fairRatio, ratioOf, slowBps, tooShort } from './compareDownload';

type Limits = Pick<UploadTestAccount, 'serverUploadSpeedKBps' | 'highSpeedFlow'>;

/** Whether slow uploads come from the service, from the line, or from many small files. */
export function compareUpload(results: readonly UploadCaseResult[], account: Limits): UploadComparison {
  const result = (id: UploadCaseId) => results.find(each => each.id === id);
  const figure = (id: UploadCaseId, field: 'steadyBps' | 'avgBps') => {
    const found = result(id);
    return (found?.state === 'ok' && found[field]) || null;
  };
  const harbelBps = figure('up-large', 'steadyBps');
  const folderBps = figure('up-folder', 'avgBps');
  const bandwidthBps = figure('tp-up', 'steadyBps');
  const folderVsLarge = folderBps && harbelBps ? folderBps / harbelBps : null;
  const ratio = ratioOf(harbelBps, bandwidthBps, result('up-large'));
  const { state, text } = concludeUpload({ harbelBps, bandwidthBps, ratio }, result('up-large'), account);
  return {
    harbelBps,
    mediumBps: figure('up-medium', 'avgBps'),
    smallBps: figure('up-small', 'avgBps'),
    folderBps,
    bandwidthBps,
    ratio,
    folderVsLarge,
    conclusion: {
      state,
      text: text + (folderVsLarge ? aboutFolder(result('up-folder')!, folderVsLarge) : ''),
    },
  };
}

function concludeUpload(
  { harbelBps, bandwidthBps, ratio }: Pick<UploadComparison, 'harbelBps' | 'bandwidthBps' | 'ratio'>,
  large: UploadCaseResult | undefined,
  { serverUploadSpeedKBps = 0, highSpeedFlow }: Limits,
): DiagConclusion {
  if (!harbelBps) {
    const state = large?.state === 'skip' || large?.state === 'cancelled' ? 'warn' : 'fail';
    const text = `Harbel上传测速未完成：${large?.message || '未知原因'}`;
    return { state, text: text + adviceAfter(large) };
  }
  const rate = formatDiagRate(harbelBps);
  const own = `Harbel上传 ${rate}`;
  if (!bandwidthBps) return { state: 'warn', text: `${own}；第三方上行测速失败，无法与第三方参考对比` };
  if (ratio === null) return { state: 'warn', text: `${own}；${tooShort}` };
  const line = formatDiagRate(bandwidthBps);
  const share = `第三方单连接参考（约 ${line}）的 ${formatDiagPercent(ratio)}`;
  const limitBps = serverUploadSpeedKBps * 1024;
  if (limitBps > 0 && harbelBps <= limitBps * 1.2 && bandwidthBps > harbelBps * 1.5) {
    const told = `服务端对当前账号下发上传限速 ${formatDiagRate(limitBps)}`;
    return { state: 'warn', text: `${told}，实测 ${rate} 已贴近限速，仅占${share}` };
  }
  if (highSpeedFlow && highSpeedFlow.used >= highSpeedFlow.total && ratio < fairRatio) {
    return { state: 'warn', text: `极速上传流量已用完，当前为普通上传速度：实测 ${rate}，为${share}` };
  }
  if (Math.max(harbelBps, bandwidthBps) < slowBps) {
    const advice = '上行带宽可能受限（家庭宽带上行通常远低于下行，单连接也只用到线路的一部分）';
    return { state: 'warn', text: `第三方单连接上行仅约 ${line}，${advice}；${own}` };
  }
  if (ratio > 1) {
    const why = `多通道并行叠加超过了单连接可用速度，本机上行带宽不低于 ${rate}，上传链路正常`;
    return { state: 'ok', text: `${own}，超过第三方单连接上行参考（约 ${line}）——${why}` };
  }
  const upShare = `第三方单连接上行参考（约 ${line}）的 ${formatDiagPercent(ratio)}`;
  return ratio >= fairRatio
    ? { state: 'ok', text: `${own}，达到${upShare}，上传链路正常` }
    : { state: 'warn', text: `${own}，为${upShare}，未能充分利用上行带宽` };
}

function aboutFolder(folder: UploadCaseResult, ofLarge: number): string {
  const { fileCount, avgBps, filesPerSec, phases } = folder;
  const files = `文件夹（${fileCount.toLocaleString('en-US')} 个小文件）平均 ${formatDiagRate(avgBps)}、每秒 ${filesPerSec.toFixed(1)} 个文件`;
  const share = `为大文件速度的 ${formatDiagPercent(ofLarge)}`;
  if (ofLarge >= 0.5) return `。${files}，${share}，小文件开销影响不大`;
  const each = phases ? `，平均每文件约 ${phases.shaMs + phases.applyMs} ms` : '';
  return `。${files}，${share}——大量小文件时瓶颈在单文件固定开销（校验、申请上传、提交${each}），而非带宽`;
}
