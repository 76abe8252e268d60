import type { Loose } from '../../../common/wire/command';
import type {
  RecycledDir,
  RecycledFile,
  RecycleListAnswer,
  RecycleRestoreAnswer,
} from '../../../common/wire/harbelOrdiskClient';
import { normalizeThumbUrl } from '../../foundation/helpers/thumbUrl';
import type { RecycleItem } from '../records';

export interface RecyclePage {
  items: RecycleItem[];
  hasMore: boolean;
  total: number;
}

export interface RestoredEntry {
  recycleKey: string;
  retcode: number;
  retmsg?: string;
  /** The name that the item got. */
  restoreName?: string;
}

export interface RestoreResult {
  dirResults: RestoredEntry[];
  fileResults: RestoredEntry[];
}

/** The service counts in milliseconds. */
const toSeconds = (time: unknown) => (typeof time === 'number' ? Math.floor(time / 1000) : undefined);

type FileEntry = Loose<RecycledFile> & {
  delete_time?: number;
  ext_info?: { thumb_url?: string };
  https_url?: string;
};

const mapFile = (entry: FileEntry): RecycleItem => ({
  key: entry.file_id ?? '',
  recycleKey: entry.recycle_file_id ?? '',
  name: entry.filename ?? '',
  isDir: false,
  size: entry.file_size ?? 0,
  deleteTime: entry.file_dtime ?? entry.delete_time ?? 0,
  expireTime: toSeconds(entry.file_ttl),
  thumbUrl: normalizeThumbUrl(entry.abstract_url),
  httpsUrl: normalizeThumbUrl(entry.ext_info?.thumb_url ?? entry.https_url),
  srcParentKey: entry.pdir_key,
});

const mapDir = (entry: Loose<RecycledDir>): RecycleItem => ({
  key: entry.dir_key ?? '',
  recycleKey: entry.recycle_dir_key ?? '',
  name: entry.dir_name ?? '',
  isDir: true,
  size: 0,
  deleteTime: entry.dir_dtime ?? 0,
  expireTime: toSeconds(entry.dir_ttl),
  srcParentKey: entry.pdir_key,
});

export function mapRecyclePage(answer: Loose<RecycleListAnswer> & { total?: number }): RecyclePage {
  const { file_list = [], dir_list = [], total_dir_count, total_file_count, finish_flag } = answer;
  const items = [...file_list.map(mapFile), ...dir_list.map(mapDir)];
  const counted =
    total_dir_count !== undefined && total_file_count !== undefined
      ? total_dir_count + total_file_count
      : answer.total;
  return { items, hasMore: !finish_flag, total: counted ?? items.length };
}

export const mapRestoreResult = ({
  dir_list = [],
  file_list = [],
}: Loose<RecycleRestoreAnswer>): RestoreResult => ({
  dirResults: dir_list.map(({ recycle_dir_key = '', retcode = 0, retmsg, restore_dir_name }) => ({
    recycleKey: recycle_dir_key,
    retcode,
    retmsg,
    restoreName: restore_dir_name,
  })),
  fileResults: file_list.map(({ recycle_file_id = '', retcode = 0, retmsg, restore_filename }) => ({
    recycleKey: recycle_file_id,
    retcode,
    retmsg,
    restoreName: restore_filename,
  })),
});
