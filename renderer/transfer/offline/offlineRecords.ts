import type { Loose } from '../../../common/wire/command';
import type {
  BtTaskRequest,
  OfflineTaskEntry,
  TorrentAnswer,
  TorrentFileEntry,
  UrlTaskAnswer,
} from '../../../common/wire/harbelOdOfflineDownloadClient';

/** What pages know of offline downloads, and how it is made from the service's answers. */

export interface OfflineTorrentFile {
  torrentIndex: number;
  filename: string;
  filesize: number;
  filePath: string;
}

export interface OfflineTorrentInfo {
  torrentHex: string;
  hasDir: boolean;
  dirName: string;
  fileList: OfflineTorrentFile[];
}

/** Of a magnet link the torrent; of any other the task that runs already. */
export interface OfflineLinkParseResult {
  isMagnetUrl: boolean;
  torrentHex?: string;
  hasDir: boolean;
  dirName?: string;
  fileList?: OfflineTorrentFile[];
  taskId?: string;
}

export interface OfflineBtSubmission {
  torrentHex: string;
  /** The service's own folder; both keys are then empty. */
  isDefaultDir: boolean;
  ppdirKey: string;
  pdirKey: string;
  dirName: string;
  fileList: OfflineTorrentFile[];
}

export interface OfflineTaskRecord {
  taskId: string;
  taskName: string;
  /** Negative while unknown. */
  taskSize: number;
  currentSize: number;
  /** 1 when finished. */
  taskStatus: number;
  /** In seconds since 1970. */
  createTime?: number;
  retcode: number;
  retmsg?: string;
  taskStatusDesc?: string;
  dirPath?: string;
  pdirKey?: string;
  fileId?: string;
}

export const mapTorrentInfo = (answer: Loose<TorrentAnswer>): OfflineTorrentInfo => ({
  torrentHex: answer.torrent_hex ?? '',
  hasDir: answer.has_dir ?? false,
  dirName: answer.dir_name ?? '',
  fileList: (answer.file_list ?? []).map(mapTorrentFile),
});

export const mapLinkParseResult = (answer: Loose<UrlTaskAnswer>): OfflineLinkParseResult => ({
  isMagnetUrl: answer.is_magnet_url ?? false,
  torrentHex: answer.torrent_hex,
  hasDir: answer.has_dir ?? false,
  dirName: answer.dir_name,
  fileList: answer.file_list?.map(mapTorrentFile),
  taskId: answer.task_id === undefined ? undefined : String(answer.task_id),
});

export const mapOfflineTask = (entry: Loose<OfflineTaskEntry>): OfflineTaskRecord => ({
  taskId: String(entry.task_id ?? ''),
  taskName: entry.task_name ?? '',
  taskSize: entry.task_size ?? 0,
  currentSize: entry.current_size ?? 0,
  taskStatus: entry.task_status ?? 0,
  createTime: entry.create_time,
  retcode: entry.retcode ?? 0,
  retmsg: entry.retmsg,
  taskStatusDesc: entry.task_status_desc,
  dirPath: entry.dir_path,
  pdirKey: entry.pdir_key,
  fileId: entry.file_id,
});

export const btTaskFields = (submission: OfflineBtSubmission): BtTaskRequest => ({
  torrent_hex: submission.torrentHex,
  is_default_dir: submission.isDefaultDir,
  ppdir_key: submission.ppdirKey,
  pdir_key: submission.pdirKey,
  dir_name: submission.dirName,
  file_list: submission.fileList.map(file => ({
    torrent_index: file.torrentIndex,
    filename: file.filename,
    filesize: file.filesize,
    file_path: file.filePath,
  })),
});

const mapTorrentFile = (file: Loose<TorrentFileEntry>): OfflineTorrentFile => ({
  torrentIndex: file.torrent_index ?? 0,
  filename: file.filename ?? '',
  filesize: file.filesize ?? 0,
  filePath: file.file_path ?? '',
});
