import { clientAppId } from '../../common/clientAppId';
import type { Config } from '../../common/config';
import { signalAfter } from '../../common/limit';
import type { AccountTier } from '../../common/netDiag';
import { tokenHash } from '../../common/tokenHash';
import type { UploadInfo } from '../../common/transferInputs';
import type { Command, Loose } from '../../common/wire/command';
import { commandPath, makeRequest, readAnswer } from '../../common/wire/envelope';
import {
  type BatchDeleteRequest,
  type DirListAnswer,
  harbelOrdiskClient as drive,
} from '../../common/wire/harbelOrdiskClient';
import type { ShellSession } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import { cookieHeader } from '../network/cookieHeader';
import { parseLoosely, type WebRequestProxy } from '../network/WebRequestProxy';
import { explainError } from './explainError';
import { uploadChannelCount } from './tiers';

const longestMs = 15_000;
const blockSize = 4 * 1024 * 1024;

/** Sends a command of the web API for one account, whoever is signed in by then. */
export type Webapp = <Request extends object, Answer extends object>(
  command: Command<Request, Answer>,
  data: Request,
) => Promise<Loose<Answer>>;

export class RefusedError extends Error {
  constructor(
    message: string,
    readonly code: number,
  ) {
    super(message);
  }
}

export interface WebappNeeds {
  session: Pick<ShellSession, 'request'>;
  config: Pick<Config, 'siteAddress' | 'applicationId'>;
  credentials: Pick<CredentialStore, 'loadCredential'>;
  webRequests: Pick<WebRequestProxy, 'readSessionToken'>;
}

/** For the account that is signed in now; null without one. */
export function createNetDiagWebapp(needs: WebappNeeds): Webapp | null {
  const { session, config, credentials, webRequests } = needs;
  const credential = credentials.loadCredential();
  if (!credential?.uid) return null;
  const { uid } = credential;
  const cookie = cookieHeader(credential);
  const token = webRequests
    .readSessionToken()
    .catch(() => null)
    .then(stored => stored ?? tokenHash(`${uid}${Date.now()}`));
  return async ({ protocol, name, cmd, isOnce }, data) => {
    const path = `${commandPath(protocol, name)}?g_tk=${await token}&hbt_appid=${config.applicationId}`;
    const header = { cmd, uin: uid, appid: clientAppId(process.platform === 'darwin'), type: 1 };
    const seq = Math.floor(Math.random() * 2_000_000_000);
    const limit = signalAfter(longestMs);
    const sent = session.request({
      url: config.siteAddress + path,
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      cookie,
      body: JSON.stringify(makeRequest(name, { ...header, seq }, data)),
      signal: limit,
      isOnce,
    });
    const { status, body } = await sent.catch(error => {
      throw new Error(limit.aborted ? '请求超时' : `网络请求失败（${explainError(error)}）`);
    });
    if (status < 200 || status > 299) throw new Error(`HTTP ${status}`);
    const answer = readAnswer(name, parsed(body));
    if (answer.state === 'done') return answer.data as never;
    if (answer.state === 'refused')
      throw new RefusedError(`${answer.message || '协议错误'}（${answer.code}）`, answer.code);
    throw new Error(answer.field ? `响应的字段有误：${answer.field}` : '响应缺少 data');
  };
}

/** A page of somebody on the way is no answer. */
function parsed(body: Uint8Array): unknown {
  try {
    return parseLoosely(new TextDecoder().decode(body));
  } catch {
    return undefined;
  }
}

export interface CloudDir {
  dirKey: string;
  pdirKey: string;
  ppdirKey: string;
  name: string;
}

/** The folder in which a user's own folders and files lie. */
export function mainDirOf({
  main_dir_key,
  root_dir_key = '',
}: Loose<{ main_dir_key: string; root_dir_key: string }>): CloudDir | undefined {
  const dirKey = main_dir_key || root_dir_key;
  return dirKey ? { dirKey, pdirKey: root_dir_key, ppdirKey: '', name: '' } : undefined;
}

export async function createCloudDir(webapp: Webapp, parent: CloudDir, name: string): Promise<CloudDir> {
  const making = {
    ppdir_key: parent.pdirKey,
    pdir_key: parent.dirKey,
    dir_name: name,
    file_exist_option: 2,
    create_type: 1,
  };
  const { dir_key, dir_name } = await webapp(drive.DiskDirCreate, making);
  if (!dir_key) throw new Error('建目录未返回 dir_key');
  return { dirKey: dir_key, pdirKey: parent.dirKey, ppdirKey: parent.pdirKey, name: dir_name || name };
}

/** They have left the drive, but lie in the recycle bin. */
export class LeftInBinError extends Error {}

interface CloudEntries {
  dirs: readonly CloudDir[];
  files: BatchDeleteRequest['file_list'];
}

/** Of folders and of files; a request takes 100 in all. */
const mostAtOnce = 50;

function* inParts({ dirs, files }: CloudEntries): Generator<BatchDeleteRequest> {
  for (let start = 0; start < Math.max(dirs.length, files.length); start += mostAtOnce) {
    const end = start + mostAtOnce;
    const dir_list = dirs.slice(start, end).map(({ ppdirKey, pdirKey, dirKey, name }) => ({
      ppdir_key: ppdirKey,
      pdir_key: pdirKey,
      dir_key: dirKey,
      dir_name: name,
    }));
    yield { dir_list, file_list: files.slice(start, end) };
  }
}

/** Into the recycle bin. */
export async function removeFromCloud(webapp: Webapp, entries: CloudEntries): Promise<void> {
  for (const part of inParts(entries)) {
    const remove = () => webapp(drive.DiskDirFileBatchDeleteEx, part);
    // When only the answer got lost, the second time finds nothing to do.
    await remove().catch(remove);
  }
}

/** What doesn't lie there stays. */
export async function clearFromBin(webapp: Webapp, entries: CloudEntries): Promise<void> {
  try {
    for (const { dir_list, file_list } of inParts(entries)) {
      await webapp(drive.DiskRecycleDirFileClear, {
        dir_list: dir_list.map(({ dir_key }) => ({ dir_key })),
        file_list: file_list.map(({ file_id }) => ({ file_id })),
      });
    }
  } catch (error) {
    throw new LeftInBinError(explainError(error));
  }
}

/** Page after page. Not every one tells whether it is the last: also behind a short one there may be more. */
export async function* listCloudDir(
  webapp: Webapp,
  { dirKey, name }: Pick<CloudDir, 'dirKey' | 'name'>,
): AsyncGenerator<Loose<DirListAnswer>> {
  const seen = new Set<string | undefined>();
  for (let hadNews = true; ; ) {
    const start = seen.size;
    const page = await webapp(drive.DiskDirFileInfoList, {
      dir_key: dirKey,
      dir_name: name,
      load_type: 1,
      start,
      count: 200,
      get_abstract_url: false,
      get_dir_detail_info: false,
    });
    for (const { dir_key } of page.DirItem_items ?? []) seen.add(dir_key);
    for (const { file_id } of page.FileItem_items ?? []) seen.add(file_id);
    const hasNews = seen.size > start;
    if (hasNews) yield page;
    // A page without news that isn't called the last is asked for once more: whoever cleans up deletes what he doesn't see.
    if (page.finish_flag || !(hasNews || hadNews)) return;
    hadNews = hasNews;
  }
}

export interface FileSha {
  shaList: string[];
  fileSha: string;
  fileSize: number;
}

export interface UploadGrant {
  host: string;
  serverChannelCount?: number;
  /** 0: no limit. */
  uploadSpeedKBps: number;
  remainFlowSize?: number;
  info: UploadInfo & { channelCount: number };
}

/** "instant": the service has the content already, and the file is in its folder. */
export async function applyUpload(
  webapp: Webapp,
  tier: AccountTier,
  { dir, name, sha }: { dir: CloudDir; name: string; sha: FileSha },
): Promise<UploadGrant | 'instant'> {
  const answer = await webapp(drive.DiskFileUpload, {
    ppdir_key: dir.pdirKey,
    pdir_key: dir.dirKey,
    filename: name,
    file_sha: sha.fileSha,
    file_md5: '',
    file_size: sha.fileSize,
    file_exist_option: 2,
    ext_info: { batch_id: '', batch_index: 1, batch_total: 1 },
  });
  if (answer.file_exist) return 'instant';
  if (!answer.check_key) throw new Error('申请上传未返回 check_key');
  const { server_name = '', channel_count = 0 } = answer;
  return {
    host: server_name,
    ...(channel_count > 0 && { serverChannelCount: channel_count }),
    uploadSpeedKBps: answer.upload_speed ?? 0,
    remainFlowSize: answer.remain_flow_size,
    info: {
      checkKey: answer.check_key,
      fileSha1: sha.shaList,
      serverName: server_name,
      serverIp: answer.inside_upload_ip ?? '',
      serverPort: answer.server_port ?? 80,
      channelCount: uploadChannelCount(tier, channel_count),
      extChannelCount: 0,
      blockSize,
      uploadEx: answer.upload_ext_info ?? '',
    },
  };
}
