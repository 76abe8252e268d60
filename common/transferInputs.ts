import type { TransferTaskSnapshot } from './transferTask';

/** Where the host gets a file's content, and how fast it may. */
export interface DownloadInfo {
  filename: string;
  /** 0 while unknown. */
  fileSize: number;
  downloadUrl: string;
  /** To connect to before the name is looked up; or empty. */
  downloadIp?: string;
  fileSha1?: string;
  /** In bytes per second; 0 means no limit. */
  speedLimit?: number;
  /** 1 high, 2 normal. */
  highPrority?: 1 | 2;
  channelCount?: number;
  blockSize?: number;
  /** One cookie as "name=value"; or empty. */
  cookie?: string;
}

/** One file to download. What a start has answered about the target comes back with the next start of the task. */
export interface DownloadStartInput {
  taskId: string;
  sourceFileId?: string;
  /** A local folder; without it the host chooses. */
  savePath?: string;
  /** A local file of this name may be replaced. */
  overwrite?: boolean;
  /** A local file of this name and content is the download already. */
  mayBeThere?: boolean;
  origin?: string;
  downloadInfo: DownloadInfo;
  resumeLocalFilePath?: string;
  downloadOverwriteIdentity?: string;
  downloadCheckpointVersion?: string;
  /** The last quit has cut it off: it may only go on from what is there. */
  requireExistingCheckpoint?: boolean;
}

export interface DownloadQueueInput {
  input: DownloadStartInput;
  /** When the link dies, in milliseconds since the epoch. */
  expiresAt: number;
  /** How many downloads the page wants at once. */
  limit: number;
}

export interface WithdrawInput {
  status: 'paused' | 'canceled';
  /** All of the page when absent. */
  ids?: string[];
}

/** A task, and perhaps that its page has no need to be told. */
export type DownloadCancelInput = string | { taskId: string; suppressOwnProgress?: boolean };

export interface ShaStartInput {
  taskId: string;
  filePath: string;
  fileSize: number;
  blockSize: number;
}

export interface ShaStartAnswer {
  /** Empty when the start has failed. */
  fileId: string;
  snapshot: TransferTaskSnapshot;
}

/** What the service grants for one upload. */
export interface UploadInfo {
  checkKey: string;
  fileSha1: string[];
  serverName: string;
  serverIp: string;
  serverPort: number;
  channelCount?: number;
  extChannelCount: number;
  blockSize: number;
  uploadEx: string;
}

export interface UploadStartInput {
  taskId: string;
  filePath: string;
  /** The name in the cloud. */
  fileName: string;
  fileSize: number;
  /** Of the content that was hashed. */
  fileMark?: string;
  /** It waits for no other file. */
  goesFirst?: boolean;
  uploadInfo: UploadInfo;
  extInfo?: Record<string, unknown>;
}
