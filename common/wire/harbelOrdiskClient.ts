import { change, command, commandsOf, deed, type Empty } from './command';

/** The drive: the account, its folders and files, and the recycle bin. Times are in milliseconds since 1970. */
export const harbelOrdiskClient = commandsOf('harbelOrdiskClient', {
  DiskUserInfoGet: command<UserInfoRequest, UserInfoAnswer>(2201),
  DiskDirFileInfoList: command<DirListRequest, DirListAnswer>(2222),
  DiskDirCreate: deed<DirCreateRequest, DirEntry>(2614),
  DiskDirAttrModify: change<DirRenameRequest, DirEntry>(2615),
  DiskFileRename: change<FileRenameRequest, FileEntry>(2605),
  DiskDirFileBatchMove: deed<BatchTargetRequest, Empty>(2618),
  DiskDirFileBatchCopy: deed<BatchTargetRequest, BatchCopyAnswer>(2631),
  DiskDirFileBatchDeleteEx: deed<BatchDeleteRequest, Empty>(2509),
  DiskRecycleList: command<RecycleListRequest, RecycleListAnswer>(2702),
  DiskRecycleDirFileBatchRestore: deed<RecycleRestoreRequest, RecycleRestoreAnswer>(2708),
  DiskRecycleDirFileClear: change<RecycleClearRequest, Empty>(2710),
  /** What was deleted after the `base_time` stays: its sender hasn't seen that. Without one, everything goes. */
  DiskRecycleClear: change<{ base_time?: number }, Empty>(2703),
  DiskFileBatchDownload: command<BatchDownloadRequest, BatchDownloadAnswer>(2402),
  DiskFileUpload: deed<FileUploadRequest, FileUploadAnswer>(2301),
  /** Files of a share group. */
  ShareDirFileBatchDownload: command<ShareDirDownloadRequest, ShareDownloadAnswer>(245227),
  DiskFileDocDownloadAbs: command<DocPreviewRequest, DocPreviewAnswer>(2414),
  DiskFileStarSet: change<StarSetRequest, StarSetAnswer>(2625),
  DiskValdrenDocsOpen: command<{ pdir_key: string; file_id: string }, DocOpenAnswer>(2635),
});

export interface UserInfoRequest {
  is_get_upload_flow_flag?: boolean;
  is_get_high_speed_flow_info?: boolean;
  is_get_harbel_flag?: boolean;
  is_get_user_reward_info?: boolean;
  is_get_space_clean_info?: boolean;
}

export interface UserInfoAnswer {
  uin: string;
  root_dir_key: string;
  main_dir_key: string;
  nick_name: string;
  https_head_img_url: string;
  head_img_url?: string;
  used_space: number;
  total_space: number;
  file_total: number;
  dir_total: number;
  page_size: number;
  /** 0 no member, 1 member, 2 super member. */
  harbel_flag: number;
  is_pwd_open: boolean;
  space_clean_info: { user_status: number; left_cleaning_days: number; left_frozen_days: number };
  harbel_vip_info: {
    harbel_vip: boolean;
    super_vip: boolean;
    /** Whether the account was a member once. */
    old_harbel_vip: boolean;
    old_super_vip: boolean;
    harbel_end_time: number;
    super_vip_end_time: number;
    harbel_vip_level_info: { level: number };
    year_vip: boolean;
  };
  high_speed_flow_info: { total_flow_size: number; used_flow_size: number };
}

export interface StarSetRequest {
  file: { ppdir_key: string; pdir_key: string; file_id: string; filename: string }[];
  add_star: boolean;
  to_modify_mtime: boolean;
}

export interface StarSetAnswer {
  /** 0 means done. */
  file: { file_id: string; ret: number }[];
}

export interface DirEntry {
  dir_key: string;
  pdir_key: string;
  ppdir_key: string;
  dir_name: string;
  dir_mtime: number;
  /** The parent's, where a rename changes only that. */
  pdir_mtime?: number;
  ext_info?: {
    /** The folder is the target of a collect-files link. */
    inbox_key?: string;
  };
  /** Everything below the folder, but only its direct sub-folders. */
  dir_detail_info?: { total_file_size: number; total_dir_cnt: number };
}

export interface FileEntry {
  file_id: string;
  pdir_key: string;
  ppdir_key: string;
  filename: string;
  file_size: number;
  file_mtime: number;
  file_ctime: number;
  /** SHA-1, lower-case hex. */
  file_sha: string;
  /** Goes up with each new content. */
  file_version?: number;
  /** Pictures only, when asked for. */
  thumb_url?: string;
  abstract_url?: string;
  ext_info?: {
    valdren_docs_info?: { raw_doc_url: string };
    https_url?: string;
    thumb_url?: string;
  };
}

export interface DirListRequest {
  dir_key: string;
  dir_name?: string;
  /** 1 lists the folder page by page; 0 asks for what has changed since the version. */
  load_type: 0 | 1;
  /** The `server_version` of the answer before; empty or absent for the first page. */
  local_version?: string;
  /** How many entries to skip, when there is no version. */
  start?: number;
  /** 1 to 500. */
  count?: number;
  get_abstract_url?: boolean;
  get_dir_detail_info?: boolean;
}

export interface DirListAnswer {
  DirItem_items: DirEntry[];
  FileItem_items: FileEntry[];
  finish_flag: boolean;
  /** Means nothing to a caller but for its next request. */
  server_version: string;
  /** The version can't be continued: list the folder anew. */
  overflow_flag: boolean;
}

export interface DirCreateRequest {
  ppdir_key?: string;
  pdir_key: string;
  dir_name: string;
  file_exist_option: number;
  create_type: number;
}

export interface DirRenameRequest {
  ppdir_key?: string;
  pdir_key: string;
  dir_key: string;
  dst_dir_name: string;
  src_dir_name?: string;
}

export interface FileRenameRequest {
  ppdir_key?: string;
  pdir_key: string;
  file_id: string;
  filename: string;
  src_filename?: string;
}

/** A move or a copy. */
export interface BatchTargetRequest {
  src_ppdir_key?: string;
  src_pdir_key: string;
  dst_ppdir_key?: string;
  dst_pdir_key: string;
  dir_list: { dir_key: string; dir_name?: string }[];
  file_list: { file_id: string; filename?: string }[];
  file_exist_option: number;
}

/** How it went for one entry of a batch. */
export interface ItemResult {
  retcode: number;
  retmsg: string;
}

export interface BatchCopyAnswer {
  dir_list?: (ItemResult & {
    src_dir_key: string;
    dir_key?: string;
    pdir_key?: string;
    ppdir_key?: string;
  })[];
  file_list?: (ItemResult & {
    src_file_id: string;
    file_id?: string;
    pdir_key?: string;
    ppdir_key?: string;
    file_mtime?: number;
  })[];
  /** The copy goes on in the background, and there are no lists. */
  is_async_copy: boolean;
}

export interface BatchDeleteRequest {
  dir_list: { ppdir_key?: string; pdir_key: string; dir_key: string; dir_name?: string }[];
  file_list: { ppdir_key?: string; pdir_key: string; file_id: string; filename?: string }[];
}

export interface RecycleListRequest {
  start: number;
  count: number;
  sort_field: number;
  reverse_order: boolean;
  get_abstract_url?: boolean;
}

export interface RecycledFile {
  file_id: string;
  recycle_file_id: string;
  pdir_key: string;
  filename: string;
  file_size: number;
  /** When it was deleted. */
  file_dtime: number;
  /** When it goes for good. */
  file_ttl: number;
  abstract_url?: string;
}

export interface RecycledDir {
  dir_key: string;
  recycle_dir_key: string;
  pdir_key: string;
  dir_name: string;
  dir_dtime: number;
  dir_ttl: number;
}

export interface RecycleListAnswer {
  file_list: RecycledFile[];
  dir_list: RecycledDir[];
  total_file_count: number;
  total_dir_count: number;
  finish_flag: boolean;
}

export interface RecycleRestoreRequest {
  /** Either key of an entry will do: its own or that of the bin. */
  dir_list?: { recycle_dir_key: string; recycle_dir_name?: string }[];
  file_list?: { recycle_file_id: string; recycle_filename?: string }[];
  /** The main folder when absent. */
  dst_pdir_key?: string;
}

export interface RecycleRestoreAnswer {
  dir_list: (ItemResult & { recycle_dir_key: string; restore_dir_name?: string })[];
  file_list: (ItemResult & { recycle_file_id: string; restore_filename?: string })[];
}

export interface RecycleClearRequest {
  dir_list: { dir_key: string }[];
  file_list: { file_id: string }[];
}

export interface BatchDownloadRequest {
  file_list: { file_id: string; pdir_key: string; filename?: string }[];
  download_type: number;
}

export interface BatchDownloadAnswer {
  file_list: (ItemResult & {
    file_id: string;
    pdir_key?: string;
    filename?: string;
    file_size?: number;
    file_sha?: string;
    /** Of the file when it had this content. */
    file_version?: number;
    download_url?: string;
    https_download_url?: string;
    /** Without this cookie the address refuses. */
    cookie_name?: string;
    cookie_value?: string;
    cookie?: string;
    outside_download_ip?: string;
    /** Bytes per second; 0 is no limit. */
    org_speed?: number;
    /** How many connections at once. */
    concurrent?: number;
  })[];
  /** For download type 2: how to play a video. */
  FileItem_items?: { play_url?: string; duration?: number; format?: string }[];
}

export interface ShareDirDownloadRequest {
  file_list: { file_id: string; pdir_key: string; filename?: string }[];
  download_type: number;
  owner: { share_root_dir_uin: string; share_root_dir_key: string };
}

export interface ShareDownloadAnswer {
  file_list: ShareDownloadEntry[];
}

export interface ShareDownloadEntry extends ItemResult {
  file_id: string;
  filename?: string;
  file_size?: number;
  file_sha?: string;
  download_url?: string;
  https_download_url?: string;
  cookie?: string;
  cookie_name?: string;
  cookie_value?: string;
  outside_download_ip?: string;
  speed_limit?: number;
  /** Above 0 means high. */
  high_prority?: number;
  channel_count?: number;
  block_size?: number;
}

/** The answers to an upload whose place isn't any more as its sender knows it: something else lies there, or nothing. */
export const replacedIsOther = 1201;
export const replacedIsGone = 1202;

/** Asks whether a file's content is there already, and else for the permission to upload it. */
export interface FileUploadRequest {
  ppdir_key?: string;
  pdir_key: string;
  filename: string;
  /** SHA-1, lower-case hex. */
  file_sha: string;
  file_md5: string;
  file_size: number;
  /** 1 replaces another file of the name; 2, the default, gives the new one a free name. */
  file_exist_option?: number;
  /**
   * The file that its sender has last seen in this place, and that file's version; empty where nothing was. The upload
   * replaces nothing else. Without them, it replaces whatever is there.
   */
  base_file_id?: string;
  base_file_version?: number;
  /** For who hasn't looked there: the upload replaces nothing that has come there since, by the clock of the service. */
  base_time?: number;
  /**
   * One upload makes one file: a later turn takes the place of what an earlier one has made. An earlier one that is carried
   * out late does nothing.
   */
  upload_id?: string;
  upload_turn?: number;
  ext_info?: { batch_id: string; batch_index: number; batch_total: number };
}

export interface FileUploadAnswer {
  /** The file is in the folder now, and nothing is left to do. */
  file_exist: boolean;
  /** Of the file that is there, or that will be. */
  file_id: string;
  filename: string;
  file_ctime: number;
  file_mtime: number;
  /** Goes up with each new content. */
  file_version: number;
  file_key?: string;
  lib_id?: number;
  remain_space?: number;
  remain_flow_size?: number;
  coupon_count?: number;

  // The rest only when the file is to be uploaded.
  /** Opens the upload server. */
  check_key?: string;
  server_name?: string;
  server_port?: number;
  https_server_name?: string;
  https_server_port?: number;
  inside_upload_ip?: string;
  outside_upload_ip?: string;
  channel_count?: number;
  upload_speed?: number;
  upload_ext_info?: string;
  upload_flow_flag?: number;
  flow_file_size?: number;
  pdir_mtime?: number;
}

export interface DocPreviewRequest {
  file_type: number;
  pdir_key: string;
  file_id: string;
  filename: string;
  result_type: number;
}

export interface DocPreviewAnswer {
  https_download_url?: string;
  https_preview_url?: string;
  preview_url?: string;
  file_type?: string;
  total_page?: number;
  page_count?: number;
  cookie_name?: string;
  cookie?: string;
  https_downloaddns?: string;
}

export interface DocOpenAnswer {
  https_open_url?: string;
  http_open_url?: string;
  https_doc_url?: string;
  http_doc_url?: string;
}
