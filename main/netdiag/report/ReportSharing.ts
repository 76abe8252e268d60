import { randomInt } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { signalAfter } from '../../../common/limit';
import type { ReportShareRequest, ReportShareResult } from '../../../common/netDiag';
import { harbelOrdiskClient as drive } from '../../../common/wire/harbelOrdiskClient';
import { harbelShare as shares } from '../../../common/wire/harbelShare';
import {
  type CloudDir,
  createCloudDir,
  createNetDiagWebapp,
  listCloudDir,
  mainDirOf,
  type Webapp,
  type WebappNeeds,
} from '../cloud';
import type { DiagLog } from '../DiagLog';
import { type UploadEngineAdapter, uploadEngineAdapter } from '../engine';
import { explainError } from '../explainError';
import { scratchFiles } from '../scratch';
import { sendFile } from '../speed/sendFile';
import { timeStamp } from '../speed/TestDir';
import { tierOfUserInfo } from '../tiers';
import { buildReportHtml } from './buildReportHtml';

const dirName = 'Harbel网络诊断-分享';
const longestUploadMs = 60_000;
/** None that can be taken for another. */
const codeSigns = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';

interface ReportSharingNeeds extends WebappNeeds {
  engines: Parameters<typeof uploadEngineAdapter>[0];
}

/** Hands the results of the diagnosis on: as a page in the user's drive, behind a link with a code. */
export class ReportSharing {
  private isSharing = false;

  constructor(private readonly needs: ReportSharingNeeds) {}

  async share(reports: ReportShareRequest, log: DiagLog): Promise<ReportShareResult> {
    if (this.isSharing) throw new Error('正在生成分享，请稍候');
    if (!reports.connectivity && !reports.upload && !reports.download) {
      throw new Error('还没有任何诊断结果，先完成诊断再分享');
    }
    const webapp = createNetDiagWebapp(this.needs);
    if (!webapp) throw new Error('未登录Harbel账号，无法创建分享');
    this.isSharing = true;
    try {
      const engine = uploadEngineAdapter(this.needs.engines);
      return await shareReport({ webapp, engine, log }, Date.now(), reports);
    } finally {
      this.isSharing = false;
    }
  }
}

interface ShareNeeds {
  webapp: Webapp;
  engine: UploadEngineAdapter;
  log: DiagLog;
}

async function shareReport(
  needs: ShareNeeds,
  time: number,
  reports: ReportShareRequest,
): Promise<ReportShareResult> {
  const { webapp, engine, log } = needs;
  if (engine.unavailableReason) throw new Error(engine.unavailableReason);
  const fileName = `网络诊断报告-${timeStamp(time)}.html`;
  const { dir, fileId } = await uploadReport(needs, fileName, buildReportHtml(time, reports));

  const making = {
    file_list: [{ pdir_key: dir.dirKey, file_id: fileId }],
    dir_list: [],
    note_list: [],
    share_type: 0,
    share_name: fileName,
    harbel_share_auth_info: { expired_time: 0 },
  };
  const added = await webapp(shares.HarbelShareAddV2, making);
  const { short_url, raw_url, share_key } = added;
  const link = short_url || raw_url;
  if (!link || !share_key) throw new Error('创建分享链接未返回地址');
  const accessCode = newAccessCode();
  try {
    await webapp(shares.HarbelSharePwdCreate, { share_key, share_pwd: accessCode });
  } catch (error) {
    // Nobody may get in without a code.
    await webapp(shares.HarbelShareDelete, { share_key_list: [share_key] }).catch(() => {});
    throw new Error(`设置提取码失败，已取消本次分享：${explainError(error)}`);
  }
  log('info', `分享已创建：${link}（提取码 ****，文件位于「${dir.name}/${fileName}」）`);
  return { link, accessCode, shareKey: share_key, fileName, dirName: dir.name };
}

async function uploadReport(
  { webapp, engine, log }: ShareNeeds,
  fileName: string,
  html: string,
): Promise<{ dir: CloudDir; fileId: string }> {
  const info = await webapp(drive.DiskUserInfoGet, { is_get_harbel_flag: true });
  const mainDir = mainDirOf(info);
  if (!mainDir) throw new Error('未获取到云端目录');
  const scratch = scratchFiles.newPath();
  await scratchFiles.makeDir(scratch);
  try {
    const file = path.join(scratch, fileName);
    await writeFile(file, html);
    const dir = await createCloudDir(webapp, mainDir, dirName);
    log('info', `报告将上传到云端目录「${dir.name}」`);
    const limit = signalAfter(longestUploadMs);
    const sending = { webapp, engine, tier: tierOfUserInfo(info) };
    await sendFile(sending, { path: file, name: fileName, dir }, limit).catch(error => {
      throw limit.aborted ? new Error('上传报告文件超时') : error;
    });
    return { dir, fileId: await findReport(webapp, dir, fileName) };
  } finally {
    await scratchFiles.remove(scratch).catch(() => {});
  }
}

async function findReport(webapp: Webapp, dir: CloudDir, fileName: string): Promise<string> {
  for await (const { FileItem_items = [] } of listCloudDir(webapp, dir)) {
    const found = FileItem_items.find(({ filename, file_id }) => filename === fileName && file_id);
    if (found?.file_id) return found.file_id;
  }
  throw new Error('报告上传后未在云端找到该文件');
}

const newAccessCode = () => Array.from({ length: 4 }, () => codeSigns[randomInt(codeSigns.length)]).join('');
