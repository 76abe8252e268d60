import { change, command, commandsOf, deed, type Empty } from './command';
import type { DirEntry, FileEntry } from './harbelOrdiskClient';

/**
 * Share groups: folders that several accounts use together. Downloads of their files are in the drive's protocol.
 * Which account may do what, the service knows by itself: `owner`, `dst_owner_uin` and the parents' keys decide nothing.
 */
export const harbelShareDir = commandsOf('harbelShareDir', {
  ShareDirDirList: command<{ load_type: number }, ShareDirDirListAnswer>(245205),
  /** One folder of a group. */
  ShareDirAllList: command<ShareDirAllListRequest, ShareDirAllListAnswer>(245260),
  ShareDirDirCreate: deed<ShareDirDirCreateRequest, Empty>(245200),
  /** Dissolves the owner's group; from a member it means leaving. */
  ShareDirDirDelete: deed<ShareDirDirDeleteRequest, Empty>(245202),
  ShareDirFileModify: change<ShareDirFileModifyRequest, Empty>(245228),
  ShareDirDirFileBatchDelete: deed<ShareDirBatchDeleteRequest, Empty>(245221),
  ShareDirDirFileCopyFromHarbel: deed<ShareDirCopyInRequest, Empty>(245230),
  ShareDirDirFileCopyToHarbel: deed<ShareDirCopyOutRequest, Empty>(245231),
});

/** The group that a request is about. */
export interface ShareDirOwner {
  share_root_dir_uin: number;
  share_root_dir_key: string;
}

/** `file_id` may be a folder's key. */
export interface ShareDirFile {
  ppdir_key: string;
  pdir_key: string;
  file_id: string;
  filename: string;
}

export interface ShareDirUser {
  uin: string;
  nick_name: string;
  https_logo: string;
  /** In place of the other, of whoever made the group. */
  logo?: string;
  /** And of a member. */
  avatar?: string;
}

export interface ShareDirGroupEntry {
  dir_item: {
    dir_key: string;
    pdir_key: string;
    dir_name: string;
    dir_ctime: number;
    dir_mtime: number;
    owner_nick_name: string;
    ext_info: { owner_uin: number };
  };
  create_user: ShareDirUser;
  /** Who has changed something in the group last. */
  recent_op_info: { op_nick_name: string; desc?: string };
  /** All members, the owner included. */
  user_list: ShareDirUser[];
}

export interface ShareDirDirListAnswer {
  dir_list: ShareDirGroupEntry[];
}

export interface ShareDirAllListRequest {
  disk_dir_batch_list_msg_req: {
    pdir_key: string;
    dir_list: {
      dir_key: string;
      get_type: number;
      /** How many entries to skip, folders and files counted together. */
      start: number;
      count: number;
      sort_field: number;
      reverse_order: boolean;
      get_abstract_url: boolean;
    }[];
  };
  owner: ShareDirOwner;
}

export interface ShareDirDirEntry extends Omit<DirEntry, 'ext_info'> {
  dir_ctime: number;
  ext_info: { owner_nickname: string };
}

export interface ShareDirFileEntry extends Omit<FileEntry, 'ext_info'> {
  /** Who has added the file. */
  ext_info: FileEntry['ext_info'] & { upload_nickname: string };
}

export interface ShareDirAllListAnswer {
  disk_dir_batch_list_msg_rsp: {
    /** Folders first, then the newest. */
    dir_list: { dir_key: string; dir_list: ShareDirDirEntry[]; file_list: ShareDirFileEntry[] }[];
  };
}

export interface ShareDirDirCreateRequest {
  dir_name: string;
  dir_desc: string;
  dir_type: number;
}

export interface ShareDirDirDeleteRequest {
  dir_key: string;
  pdir_key: string;
  owner: ShareDirOwner;
}

export interface ShareDirFileModifyRequest {
  ppdir_key: string;
  pdir_key: string;
  file_id: string;
  src_filename: string;
  dst_filename: string;
  modify_type: number;
  owner: ShareDirOwner;
}

export interface ShareDirBatchDeleteRequest {
  file_list: ShareDirFile[];
  owner: ShareDirOwner;
}

/** From the drive into a folder of a group. */
export interface ShareDirCopyInRequest {
  src_pdir_key: string;
  src_ppdir_key: string;
  file_list: ShareDirFile[];
  dir_list: { ppdir_key: string; pdir_key: string; dir_key: string; dir_name: string }[];
  dst_pdir_key: string;
  dst_ppdir_key: string;
  dst_owner_uin: number;
  owner: ShareDirOwner;
}

/** From a group into a folder of the drive. */
export interface ShareDirCopyOutRequest {
  src_pdir_key: string;
  src_ppdir_key: string;
  file_list: ShareDirFile[];
  dst_pdir_key: string;
  dst_ppdir_key: string;
  owner: ShareDirOwner;
}
