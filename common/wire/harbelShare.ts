import { change, command, commandsOf, deed, type Empty } from './command';
import type { ShareDownloadAnswer } from './harbelOrdiskClient';

/** An account's own share links, and what lies behind those of others. */
export const harbelShare = commandsOf('harbelShare', {
  HarbelShareDelete: change<{ share_key_list: string[] }, ShareDeleteAnswer>(12007),
  HarbelShareList: command<ShareListRequest, ShareListAnswer>(12008),
  /** Creating and modifying a code both set it. */
  HarbelSharePwdCreate: change<{ share_key: string; share_pwd: string }, Empty>(12012),
  HarbelSharePwdModify: change<{ share_key: string; share_new_pwd: string }, Empty>(12013),
  HarbelSharePwdDelete: change<{ share_key: string }, Empty>(12014),
  HarbelShareAddV2: deed<ShareAddRequest, ShareAddAnswer>(12100),
  HarbelShareBatchDownload: command<ShareDownloadRequest, ShareDownloadAnswer>(12024),
  HarbelShareDirList: command<ShareDirListRequest, ShareDirListAnswer>(12031),
});

export interface ShareListRequest {
  offset: number;
  size: number;
  order: number;
}

export interface ShareListAnswer {
  item_list: ShareListEntry[];
  total: number;
  /** 1 on the last page. */
  done: number;
}

export interface ShareListEntry {
  share_key: string;
  /** Empty when nothing of what was shared is left. */
  share_name: string;
  short_url: string;
  raw_url: string;
  view_cnt: number;
  down_cnt: number;
  create_time: number;
  type: number;
  file_count: number;
  dir_count: number;
  share_pwd: string;
  /** In seconds. 0: expired; below 0: no limit. */
  remain_time: number;
  harbel_share_auth_info?: { expired_time: number };
}

export interface ShareAddRequest {
  file_list: { pdir_key: string; file_id: string }[];
  dir_list: { pdir_key: string; dir_key: string; owner_uin?: number }[];
  note_list: string[];
  /** 1: an invitation to a share group. */
  share_type: number;
  share_name: string;
  harbel_share_auth_info?: { expired_time?: number; pass_word?: string };
}

export interface ShareAddAnswer {
  share_key: string;
  share_name: string;
  short_url: string;
  raw_url: string;
  share_pwd: string;
  thumb_url: string;
  icon: string;
}

export interface ShareDeleteAnswer {
  ret_item_list: { share_key: string; ret: number }[];
}

export interface ShareDownloadRequest {
  file_list: { file_id: string; pdir_key: string; file_name: string }[];
  download_type: number;
  file_owner: string;
  pwd: string;
  share_key: string;
}

export interface ShareDirListRequest {
  dir_key: string;
  dir_name: string;
  start: number;
  count: number;
  get_abstract_url: boolean;
  share_key: string;
}

/** A file or a folder; each has its own fields. */
export interface ShareWireEntry {
  is_dir?: boolean;
  dir_key?: string;
  dir_name?: string;
  /** 0 or absent: still there. */
  dir_status?: number;
  file_id?: string;
  filename?: string;
  file_size?: number;
  file_status?: number;
  pdir_key?: string;
}

export interface ShareDirListAnswer {
  dir_list: ShareWireEntry[];
  file_list: ShareWireEntry[];
  finish_flag: boolean;
}
