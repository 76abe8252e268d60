import { command, commandsOf } from './command';
import type { FileEntry } from './harbelOrdiskClient';

/** Files from all folders of an account: by their kind, and the favourites. */
export const harbelFileLibClient = commandsOf('harbelFileLibClient', {
  /** From the main folder down to the folder itself. */
  LibDirPathGet: command<{ dir_key: string }, { items: { dir_key: string; dir_name: string }[] }>(26150),
  LibNewPageListGet: command<LibPageRequest, LibPageAnswer>(26116),
  LibInfoListGet: command<LibInfoRequest, LibPageAnswer>(26113),
  LibBatchQueryGroupStar: command<StarQueryRequest, StarQueryAnswer>(26251),
});

export interface LibPageRequest {
  /** 1 documents, 2 pictures, 3 music, 4 videos. */
  lib_id: number;
  /** 50 and 51 are online documents and online sheets. */
  group_id?: number;
  /** Name endings, without the dot. */
  suffix_list?: string[];
  sort_type: number;
  is_desc_order: boolean;
  count: number;
  /** The `server_version` of the page before; empty for the first. */
  local_version: string;
}

export interface LibInfoRequest {
  /** 101: the favourites. */
  lib_id: number;
  load_type: number;
  local_version: string;
  group_id: number;
  count: number;
}

export interface LibPageAnswer {
  FileItem_items: LibFileEntry[];
  finish_flag: boolean;
  server_version: string;
}

export interface LibFileEntry extends Omit<FileEntry, 'file_sha' | 'ext_info'> {
  /** When it became a favourite. */
  star_time?: number;
  signature?: string;
  ext_info?: FileEntry['ext_info'] & { singer?: string; album?: string; take_time?: number };
}

export interface StarQueryRequest {
  /** Up to 500. */
  items: { pdir_key: string; file_id: string; filename: string }[];
  query_option: number;
}

export interface StarQueryAnswer {
  FileItem_items: { file_id: string; star_flag: 0 | 1 }[];
}
