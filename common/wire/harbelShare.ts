import { command, commandsOf } from './command';
import type { ShareDownloadAnswer } from './harbelOrdiskClient';

/** What lies behind a share link. */
export const harbelShare = commandsOf('harbelShare', {
  HarbelShareBatchDownload: command<ShareDownloadRequest, ShareDownloadAnswer>(12024),
  HarbelShareDirList: command<ShareDirListRequest, ShareDirListAnswer>(12031),
});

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
