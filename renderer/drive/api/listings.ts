import { type DiskItem, unknownSize } from '../../../common/diskItem';
import type { Loose } from '../../../common/wire/command';
import type { DirBatchListAnswer } from '../../../common/wire/harbelOrdisk';
import type { DirEntry, DirListAnswer, FileEntry } from '../../../common/wire/harbelOrdiskClient';
import { extOfName, onlineDocKindOf, onlineDocUrlOf } from '../../foundation/helpers/fileTypes';
import { normalizeThumbUrl } from '../../foundation/helpers/thumbUrl';
import { needed } from '../../foundation/request/needed';

export interface DirListing {
  /** Folders first. */
  items: DiskItem[];
  hasMore: boolean;
  total: number;
}

/** A page of a listing, or what has changed since a version. */
export interface DirDelta {
  serverVersion: string;
  finishFlag: boolean;
  /** The version can't be continued: the folder must be listed anew. */
  overflowFlag: boolean;
  addItems: DiskItem[];
}

export interface BatchDirListing {
  items: DiskItem[];
  finishFlag: boolean;
}

function mapDiskFileItem(entry: Loose<FileEntry>, listedKey = ''): DiskItem {
  const { filename = '', ext_info } = entry;
  const docUrl = onlineDocUrlOf(ext_info);
  return {
    key: needed(entry.file_id),
    parentKey: entry.pdir_key || listedKey,
    grandParentKey: entry.ppdir_key,
    name: filename,
    isDir: false,
    size: entry.file_size ?? unknownSize,
    modifyTime: entry.file_mtime ?? 0,
    fileType: docUrl ? onlineDocKindOf(docUrl) : extOfName(filename),
    thumbUrl: normalizeThumbUrl(
      entry.thumb_url ?? entry.abstract_url ?? ext_info?.https_url ?? ext_info?.thumb_url,
    ),
    sha: entry.file_sha || undefined,
    version: entry.file_version,
  };
}

const mapDirItem = (entry: Loose<DirEntry>, listedKey = ''): DiskItem => ({
  key: needed(entry.dir_key),
  parentKey: entry.pdir_key || listedKey,
  grandParentKey: entry.ppdir_key,
  name: entry.dir_name ?? '',
  isDir: true,
  size: entry.dir_detail_info?.total_file_size ?? 0,
  modifyTime: entry.dir_mtime ?? 0,
  inboxKey: entry.ext_info?.inbox_key || undefined,
  subDirCount: entry.dir_detail_info?.total_dir_cnt,
});

/** Folders first. */
export const mapEntries = (
  dirs: Loose<DirEntry>[] = [],
  files: Loose<FileEntry>[] = [],
  listedKey?: string,
): DiskItem[] => [
  ...dirs.map(entry => mapDirItem(entry, listedKey)),
  ...files.map(entry => mapDiskFileItem(entry, listedKey)),
];

export function mapDirListing(answer: Loose<DirListAnswer>, listedKey?: string): DirListing {
  const items = mapEntries(answer.DirItem_items, answer.FileItem_items, listedKey);
  return { items, hasMore: !answer.finish_flag, total: items.length };
}

/**
 * Entries that are gone aren't named in an answer: the service reports an overflow instead. Not every page tells whether
 * it is the last: also behind a short one there may be more.
 */
export function mapIncrementalListing(answer: Loose<DirListAnswer>, listedKey?: string): DirDelta {
  const { server_version, overflow_flag: overflowFlag = false } = answer;
  const addItems = mapEntries(answer.DirItem_items, answer.FileItem_items, listedKey);
  const finishFlag = answer.finish_flag ?? !server_version;
  const isOver = finishFlag || overflowFlag;
  return {
    serverVersion: isOver ? (server_version ?? '') : needed(server_version),
    finishFlag,
    overflowFlag,
    addItems,
  };
}

export function mapBatchListing(
  answer: Loose<DirBatchListAnswer>,
  dirKey: string,
  count: number,
): BatchDirListing {
  const dirs = answer.dir_list ?? [];
  const entry: (typeof dirs)[number] = dirs.find(dir => dir.dir_key === dirKey) ?? dirs[0] ?? answer;
  const { retcode, retmsg } = entry;
  if (retcode) {
    const error = new Error(`DiskDirBatchList error: ${retmsg} (retcode=${retcode})`);
    throw Object.assign(error, { retcode });
  }
  const items = mapEntries(
    entry.DirItem_items ?? entry.dir_list,
    entry.FileItem_items ?? entry.file_list,
    dirKey,
  );
  return { items, finishFlag: entry.finish_flag ?? items.length < count };
}
