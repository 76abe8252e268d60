import { change, command, commandsOf, deed, type Empty } from './command';
import type { FileEntry } from './harbelOrdiskClient';

/** Files from all folders of an account: by their kind, the favourites, and the photo library with its albums. */
export const harbelFileLibClient = commandsOf('harbelFileLibClient', {
  /** From the main folder down to the folder itself. */
  LibDirPathGet: command<{ dir_key: string }, { items: { dir_key: string; dir_name: string }[] }>(26150),
  LibNewPageListGet: command<LibPageRequest, LibPageAnswer>(26116),
  LibInfoListGet: command<LibInfoRequest, LibPageAnswer>(26113),
  LibBatchQueryGroupStar: command<StarQueryRequest, StarQueryAnswer>(26251),
  LibGetPicGroup: command<{ get_abstract_url?: boolean }, { groups: PicGroup[] }>(26121),
  LibPageListGet: command<LibOffsetRequest, { FileItem_items: LibFileEntry[] }>(26111),
  LibCreatePicGroup: deed<{ group_name: string }, { group_id: number; group_name: string }>(26122),
  LibModPicGroup: change<RenamePicGroupRequest, Empty>(26123),
  LibDeletePicGroup: deed<{ group_id: number; group_name: string }, Empty>(26124),
  LibSetGroupCover: change<{ group_id: number } & PhotoName, Empty>(26127),
  LibBatchMovePicToGroup: deed<MovePicsRequest, Empty>(26201),
});

export interface LibPageRequest {
  /** 1 documents, 2 pictures, 3 music, 4 videos. */
  lib_id: number;
  /**
   * 50 and 51 are online documents and online sheets. With the `sort_type` of the photo library it is an album, of
   * which 0 holds what is in no other.
   */
  group_id?: number;
  /** Name endings, without the dot. */
  suffix_list?: string[];
  /** 1 for the files of a kind; 3 for photos in the order in which they were taken. */
  sort_type: number;
  is_desc_order: boolean;
  count: number;
  /** The `server_version` of the page before; empty for the first. */
  local_version: string;
  get_abstract_url?: boolean;
}

/** Photos of all albums. */
export interface LibOffsetRequest {
  lib_id: number;
  /** How many to skip. */
  offset: number;
  count: number;
  sort_type: number;
  /** 0: all of them. */
  group_id: number;
  get_abstract_url?: boolean;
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
  ext_info?: FileEntry['ext_info'] & {
    singer?: string;
    album?: string;
    /** In pixels, as the picture is shown. */
    width?: number;
    height?: number;
    /** Absent when nobody knows when the photo was taken. */
    take_time?: number;
  };
}

/** An album. */
export interface PicGroup {
  group_id: number;
  group_name: string;
  total_count: number;
  pic_count: number;
  video_count: number;
  top_flag: boolean;
  /** Its cover. */
  file_item?: LibFileEntry;
}

export interface PhotoName {
  file_id: string;
  pdir_key: string;
}

export interface RenamePicGroupRequest {
  group_id: number;
  src_group_name: string;
  dst_group_name: string;
}

export interface MovePicsRequest {
  src_group_id: number;
  dst_group_id: number;
  items: PhotoName[];
}

export interface StarQueryRequest {
  /** Up to 500. */
  items: { pdir_key: string; file_id: string; filename: string }[];
  query_option: number;
}

export interface StarQueryAnswer {
  FileItem_items: { file_id: string; star_flag: 0 | 1 }[];
}
