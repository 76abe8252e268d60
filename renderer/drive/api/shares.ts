import { unknownSize } from '../../../common/diskItem';
import type { Loose } from '../../../common/wire/command';
import type { ClipBoardViewAnswer } from '../../../common/wire/harbelClipBoard';
import type { ShareDirListAnswer, ShareWireEntry } from '../../../common/wire/harbelShare';
import { needed } from '../../foundation/request/needed';

/** A file or folder that somebody shares. */
export interface ShareEntry {
  key: string;
  parentKey: string;
  name: string;
  isDir: boolean;
  size: number;
}

export interface ShareKeyView {
  isHarbelShare: boolean;
  fileList: ShareEntry[];
  dirList: ShareEntry[];
  shareKey: string;
  fileOwner: string;
  pwd: string;
  pdirKey: string;
}

export interface ShareDirListing {
  items: ShareEntry[];
  /** Of all entries, those that are gone among them. */
  count: number;
  hasMore: boolean;
}

export function mapShareEntry(entry: Loose<ShareWireEntry>): ShareEntry {
  const isDir = Boolean(entry.is_dir) || entry.dir_key !== undefined;
  return {
    key: needed(isDir ? entry.dir_key : entry.file_id),
    parentKey: entry.pdir_key ?? '',
    name: (isDir ? entry.dir_name : entry.filename) ?? '',
    isDir,
    size: entry.file_size ?? (isDir ? 0 : unknownSize),
  };
}

export const mapShareKeyView = (answer: Loose<ClipBoardViewAnswer>): ShareKeyView => ({
  isHarbelShare: Boolean(answer.is_harbel_share),
  fileList: (answer.file_list ?? []).map(mapShareEntry),
  dirList: (answer.dir_list ?? []).map(mapShareEntry),
  shareKey: answer.share_key ?? '',
  fileOwner: answer.file_owner ?? '',
  pwd: answer.pwd ?? '',
  pdirKey: answer.pdir_key ?? '',
});

/** Without the entries that are gone. */
export function mapShareDirListing(answer: Loose<ShareDirListAnswer>, dirKey: string): ShareDirListing {
  const { dir_list = [], file_list = [], finish_flag } = answer;
  const entries = [
    ...dir_list.filter(dir => !dir.dir_status),
    ...file_list.filter(file => !file.file_status),
  ];
  const items = entries.map(mapShareEntry).map(item => ({ ...item, parentKey: item.parentKey || dirKey }));
  return { items, count: dir_list.length + file_list.length, hasMore: !finish_flag };
}
