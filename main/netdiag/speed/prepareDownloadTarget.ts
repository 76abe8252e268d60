import {
  type CleanupResult,
  type DownloadTestAccount,
  type DownloadTestProgress,
  downloadTestCases,
  formatDiagSize,
  tierNames,
} from '../../../common/netDiag';
import { harbelOrdiskClient as drive } from '../../../common/wire/harbelOrdiskClient';
import { type CloudDir, mainDirOf, type Webapp } from '../cloud';
import { explainError } from '../explainError';
import { downloadConcurrency, tierOfUserInfo, vipEndTimeOf } from '../tiers';
import { cloudSpaceShortage } from './cloudSpaceShortage';
import { type CloudFile, findDownloadCandidates } from './findDownloadCandidates';
import { generateDownloadTestFile } from './generateDownloadTestFile';
import type { SpeedTestNeeds } from './SpeedTestNeeds';

const generatedSize = 64 * 2 ** 20;
const noAddress = '获取下载地址失败（cmd 2402）';

/** A file in the user's drive that can be downloaded. */
export interface DownloadTarget {
  url: string;
  cookie: string;
  size: number;
}

/** The target, or why there is none. A file that was made for the test has to be removed in either case. */
export type PreparedTarget = (
  | { target: DownloadTarget }
  | { target?: undefined; state: 'skip' | 'fail'; reason: string }
) & { cleanup?(): Promise<CleanupResult> };

export type PrepareNeeds = SpeedTestNeeds & { onProgress(progress: DownloadTestProgress): void };

/** Fills in what the service tells of the account on the way. */
export async function prepareDownloadTarget(
  needs: PrepareNeeds,
  account: DownloadTestAccount,
): Promise<PreparedTarget> {
  const { webapp, log, signal } = needs;
  if (!webapp) return { state: 'skip', reason: '未登录Harbel账号' };
  const fail = (reason: string) => {
    log('error', reason);
    return { state: 'fail', reason } as const;
  };

  let mainDir: CloudDir | undefined;
  let free: number | undefined;
  try {
    const info = await webapp(drive.DiskUserInfoGet, {
      is_get_high_speed_flow_info: true,
      is_get_harbel_flag: true,
    });
    account.tier = tierOfUserInfo(info);
    account.vipEndTime = vipEndTimeOf(info, account.tier);
    account.concurrency = downloadConcurrency(account.tier);
    if (info.total_space) free = info.total_space - (info.used_space ?? 0);
    mainDir = mainDirOf(info);
  } catch (error) {
    return fail(`获取账号信息失败：${explainError(error)}`);
  }
  log('info', `当前账号：${tierNames[account.tier]}`);
  if (!mainDir) return { state: 'fail', reason: '未获取到云端目录' };

  let found: Awaited<ReturnType<typeof findDownloadCandidates>>;
  try {
    found = await findDownloadCandidates(webapp, mainDir, signal);
  } catch (error) {
    return fail(`读取云端文件列表失败：${explainError(error)}`);
  }
  const { candidates, small } = found;
  const addressOfLargest = () => firstAddress(needs, webapp, candidates.slice(0, 3), account);
  if (candidates.length && !small) {
    const target = await addressOfLargest();
    if (target) return { target };
  }

  let reason = cloudSpaceShortage(free, generatedSize);
  if (!reason) {
    try {
      return await generateTarget(needs, webapp, mainDir, account);
    } catch (error) {
      reason = `自动生成测试文件失败：${explainError(error)}`;
      account.testFilePrep = undefined;
      log('error', reason);
    }
  }
  if (small) {
    const why = `云端没有 ≥ 16MB 的文件，${reason}`;
    account.testFileNote = `${why}；测试文件偏小，高带宽下结果可能偏低`;
    const target = await addressOfLargest();
    if (target) return { target };
  }
  return { state: 'fail', reason };
}

async function generateTarget(
  needs: PrepareNeeds,
  webapp: Webapp,
  mainDir: CloudDir,
  account: DownloadTestAccount,
): Promise<PreparedTarget> {
  const { log, onProgress } = needs;
  const size = formatDiagSize(generatedSize);
  log('info', `云端没有 ≥ 16MB 的文件，自动生成 ${size} 测试文件并上传（测试完成后删除）`);
  const start = performance.now();
  const tell = (uploaded: number, total: number, bps = 0, done = false) => {
    account.testFilePrep = { uploaded, total, done, bps };
    onProgress({ index: -1, total: downloadTestCases.length, account: { ...account } });
  };
  tell(0, generatedSize);
  const file = await generateDownloadTestFile(
    { ...needs, webapp, tier: account.tier },
    mainDir,
    generatedSize,
    tell,
  );
  tell(file.size, file.size, 0, true);
  log('info', `测试文件已上传（${Math.round((performance.now() - start) / 1000)} 秒）`);
  account.testFileGenerated = true;
  if (file.size < generatedSize) account.testFileNote = '上行较慢，测试文件偏小，高带宽下结果可能偏低';
  const target = await firstAddress(needs, webapp, [file], account);
  const { cleanup } = file;
  return target ? { target, cleanup } : { state: 'fail', reason: noAddress, cleanup };
}

async function firstAddress(
  { log, signal }: PrepareNeeds,
  webapp: Webapp,
  files: readonly CloudFile[],
  account: DownloadTestAccount,
): Promise<DownloadTarget | undefined> {
  for (const { fileId, pdirKey, name, size } of files) {
    if (signal.aborted) break;
    try {
      const answer = await webapp(drive.DiskFileBatchDownload, {
        file_list: [{ file_id: fileId, pdir_key: pdirKey, filename: name }],
        download_type: 0,
      });
      const [link = {}] = answer.file_list ?? [];
      const url = link.https_download_url || link.download_url;
      if (link.retcode || !url) throw new Error(link.retmsg || '无下载地址');
      const { cookie_name, cookie_value, cookie = '', file_size = size, concurrent = 0 } = link;
      account.testFile = { name, size: file_size };
      account.downloadHost = new URL(url).hostname;
      if (concurrent > 0) account.serverConcurrent = concurrent;
      account.serverOrgSpeed = link.org_speed;
      account.concurrency = downloadConcurrency(account.tier, concurrent);
      const shown = `${name}（${(file_size / 2 ** 20).toFixed(1)} MB）`;
      log('info', `测试文件：${shown}，下载节点 ${account.downloadHost}`);
      return {
        url,
        cookie: cookie_name && cookie_value ? `${cookie_name}=${cookie_value}` : cookie,
        size: file_size,
      };
    } catch (error) {
      log('warn', `测试文件「${name}」获取下载地址失败：${explainError(error)}`);
    }
  }
  return undefined;
}
