import { change, command, commandsOf, type Empty } from './command';

/** What the account has done lately with its files, day by day. */
export const harbelRecentFeedClient = commandsOf('harbelRecentFeedClient', {
  PageGetRecentFeedDetail: command<FeedDetailRequest, FeedDetailAnswer>(27002),
  GetRecentFeedDayList: command<FeedDayListRequest, FeedDayListAnswer>(27004),
  GetRecentFeedDayDetail: command<FeedDayRequest, FeedDayAnswer>(27005),
  BatchDelRecentFeedItem: change<{ feed_id_list: string[] }, Empty>(27070),
});

export interface FeedDayListRequest {
  /** The `server_version` of the page before; empty for the first. */
  local_version: string;
  load_type: number;
}

export interface FeedDayListAnswer {
  /** The newest first. */
  feed_list: FeedDay[];
  server_version: string;
  finish_flag: boolean;
}

export interface FeedDay {
  /** The day's local midnight, in seconds. */
  day_feed_id: number;
  /** Where the day's next page begins. */
  day_server_version: string;
  has_more: boolean;
  feed_items: FeedItem[];
}

export interface FeedDayRequest {
  local_version: string;
  day_feed_id: string;
}

export interface FeedDayAnswer {
  feed_items: FeedItem[];
  server_version: string;
  has_more: boolean;
}

export interface FeedDetailRequest {
  local_version: string;
  feed_id: string;
  count: number;
  load_type: number;
}

export interface FeedDetailAnswer {
  feed_info: { file_list: FeedFile[] };
  server_version: string;
  finish_flag: boolean;
}

/** One row of the list: something that was done with a file, a folder, a note or several pictures. */
export interface FeedItem {
  feed_id: string;
  feed_ctime: number;
  feed_mtime: number;
  /** "1" upload, "2" download, "3" share, "5" move, "6" rename, "7" favourite, "8" create, "9" edit. */
  feed_type: string;
  /** The client that acted: "web", "pc", "ios", "android", "mac". */
  source: string;
  /** May be more than the list holds. */
  file_total_num: number;
  feed_detail: { file_list: FeedFile[]; note_list?: FeedNote[]; dir_list: FeedDir[] };
}

export interface FeedFile {
  file_id: string;
  filename: string;
  file_size: number;
  file_ctime: number;
  file_mtime: number;
  pdir_key: string;
  ppdir_key: string;
  signature: string;
  ext_info: { thumb_url?: string; https_url?: string; valdren_docs_info?: { raw_doc_url: string } };
}

export interface FeedNote {
  note_basic_info: {
    note_id: string;
    note_title: string;
    note_ctime: number;
    note_mtime: number;
    thumb_url?: string;
  };
}

export interface FeedDir {
  dir_key: string;
  dir_name: string;
  dir_ctime: number;
  dir_mtime: number;
  pdir_key: string;
}
