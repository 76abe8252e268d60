import { change, command, commandsOf, deed, type Empty } from './command';

/** Links and torrents that the service itself fetches into the drive. */
export const harbelOdOfflineDownloadClient = commandsOf('harbelOdOfflineDownloadClient', {
  OdAddBtTorrentFile: command<TorrentFileRequest, TorrentAnswer>(28209),
  /** A magnet link is answered like a torrent file; any other link is a running task. */
  OdAddUrlTask: deed<{ url: string }, UrlTaskAnswer>(28211),
  OdAddBtTask: deed<BtTaskRequest, Empty>(28210),
  OdGetTaskList: command<Empty, { task_list: OfflineTaskEntry[] }>(28220),
  OdDelTaskItem: change<{ task_id: string[] }, Empty>(28221),
  OdContinueTask: change<{ sub_task_list: string[] }, Empty>(28230),
});

export interface TorrentFileRequest {
  torrent_name: string;
  /** The whole file in hexadecimal digits. */
  torrent_data: string;
}

export interface TorrentAnswer {
  /** The info hash, by which the torrent is known from now on. */
  torrent_hex: string;
  has_dir: boolean;
  dir_name: string;
  file_list: TorrentFileEntry[];
}

export interface TorrentFileEntry {
  torrent_index: number;
  filename: string;
  filesize: number;
  /** With the torrent's own folder and the name, between "/". */
  file_path: string;
}

/** One link, or several on a line each: the id is then that of the first one's task. */
export type UrlTaskAnswer = { is_magnet_url: boolean; task_id?: string } & Partial<TorrentAnswer>;

export interface BtTaskRequest {
  torrent_hex: string;
  /** The service's own folder for offline downloads; both keys are then empty. */
  is_default_dir: boolean;
  ppdir_key: string;
  pdir_key: string;
  dir_name: string;
  /** The files to take. */
  file_list: TorrentFileEntry[];
}

export interface OfflineTaskEntry {
  task_id: string;
  task_name: string;
  /** -1 while unknown. */
  task_size: number;
  current_size: number;
  /** 1 when finished. */
  task_status: number;
  /** In seconds since 1970. */
  create_time: number;
  /** Why the task failed, or 0. */
  retcode: number;
  retmsg: string;
  task_status_desc: string;
  /** Below the main folder. */
  dir_path: string;
  pdir_key: string;
  file_id: string;
}
