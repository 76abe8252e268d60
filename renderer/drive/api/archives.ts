import { findWrongField } from '../../../common/wire/findWrongField';
import { mapServerError } from '../../foundation/errors';

/** What an archive holds. */
export interface ArchiveFileList {
  fileList: { fileName: string; fileSize: number; filePath: string }[];
  dirList: { dirName: string; dirPath: string }[];
}

export interface ArchiveListAnswer {
  files?: { name?: string; is_dir?: boolean; length?: number | string }[];
}

/** The archive that a call is about, and where the service finds its bytes. */
export interface ArchiveSource {
  url: string;
  sha: string;
  compressType: number;
  harbelUid: string;
  cookieName: string;
  cookieValue: string;
}

export const archiveSourceFields = (source: ArchiveSource) => ({
  url: source.url,
  sha: source.sha,
  compress_type: source.compressType,
  harbel_uid: source.harbelUid,
  cookie_name: source.cookieName,
  cookie_value: source.cookieValue,
});

export function mapArchiveList({ files = [] }: ArchiveListAnswer): ArchiveFileList {
  // Nothing can be done with an entry that has none.
  const named = files.filter(file => file.name);
  if (files.length && !named.length) throw wrongField('name');
  const dirs = named.filter(file => file.is_dir);
  const others = named.filter(file => !file.is_dir);
  return {
    fileList: others.map(({ name = '', length = 0 }) => ({
      fileName: name,
      fileSize: Number.parseInt(String(length), 10) || 0,
      filePath: name,
    })),
    dirList: dirs.map(({ name = '' }) => ({ dirName: name, dirPath: name })),
  };
}

export interface DecompressProgressAnswer {
  decompressStatus: number;
  /** In percent. */
  decompressProgress: number;
  totalFileNum?: number;
  succFileNum?: number;
}

export function mapDecompressProgress(answer: {
  status?: number;
  progress?: number;
  total_file_num?: number;
  succ_file_num?: number;
}): DecompressProgressAnswer {
  const { status = 0, progress = 0, total_file_num: totalFileNum, succ_file_num: succFileNum } = answer;
  return { decompressStatus: status, decompressProgress: progress, totalFileNum, succFileNum };
}

/** Answers the result, or fails with the service's own return code as `ret`, and what it says for people as `reason`. */
export function readDecompressAnswer(answer: unknown, url: string): object {
  if (typeof answer !== 'object' || answer === null) {
    const raw = String(answer).slice(0, 200);
    throw failure(`服务端返回空响应体或非 JSON 对象（url=${url}, raw=${raw}）`, -1);
  }
  const { retcode, code, msg, message, result } = answer as Record<string, unknown>;
  const ret = [retcode, code].find(value => typeof value === 'number') ?? 0;
  if (ret !== 0) {
    const raw = JSON.stringify(answer).slice(0, 200);
    const said = msg ?? message ?? '';
    const reason = said && mapServerError(ret as number, said).message;
    throw failure(`${said} (retcode=${ret}, url=${url}, raw=${raw})`, ret as number, reason);
  }
  const done = result ?? answer;
  const wrong = typeof done === 'object' ? findWrongField(done as Record<string, unknown>) : 'result';
  if (wrong) throw wrongField(wrong);
  return done;
}

const wrongField = (name: string) => failure(`响应字段有误：${name}`, -1);

const failure = (text: string, ret: number, reason = '') =>
  Object.assign(new Error(`在线解压请求失败: ${text}`), { ret, reason });
