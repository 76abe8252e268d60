import type { Loose } from '../../../common/wire/command';
import type { BatchCopyAnswer } from '../../../common/wire/harbelOrdiskClient';

export interface CopiedItem {
  key: string;
  /** What it was copied from. */
  srcKey: string;
  parentKey: string;
  grandParentKey?: string;
  isDir: boolean;
  modifyTime: number;
}

export interface FailedCopy {
  srcKey: string;
  isDir: boolean;
  retcode: number;
  retmsg: string;
}

export interface CopyResult {
  items: CopiedItem[];
  failedItems: FailedCopy[];
  /** The service goes on copying and names no single results. */
  isAsync: boolean;
}

export function mapCopyResult(answer: Loose<BatchCopyAnswer>, dstParentKey: string): CopyResult {
  const entries = [
    ...(answer.dir_list ?? []).map(entry => ({
      ...entry,
      isDir: true,
      key: entry.dir_key,
      srcKey: entry.src_dir_key,
      modifyTime: 0,
    })),
    ...(answer.file_list ?? []).map(entry => ({
      ...entry,
      isDir: false,
      key: entry.file_id,
      srcKey: entry.src_file_id,
      modifyTime: entry.file_mtime ?? 0,
    })),
  ];
  const result: CopyResult = { items: [], failedItems: [], isAsync: Boolean(answer.is_async_copy) };
  for (const { isDir, key, srcKey, modifyTime, pdir_key, ppdir_key, retcode, retmsg = '' } of entries) {
    if (retcode) {
      result.failedItems.push({ srcKey: srcKey ?? '', isDir, retcode, retmsg });
    } else if (key && srcKey) {
      const parentKey = pdir_key || dstParentKey;
      result.items.push({ key, srcKey, parentKey, grandParentKey: ppdir_key, isDir, modifyTime });
    }
  }
  return result;
}
