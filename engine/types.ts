import type { FileContent, FileVersion } from './hash/messages';

/** Moves and checks bytes. Knows HTTP answers and disks, not the product: whoever hosts it opens its connections. */

export interface TraceLine {
  target: string;
  message: string;
  /** 1 error, 2 warning, 3 and more detail. */
  level: number;
}

export interface TaskFinish {
  taskId: number;
  /** 0 when it is done. */
  errCode: number;
  errMsg: string;
}

// --- downloads

export interface DownloadEngineConfig {
  /** A folder for what belongs to no target. */
  tempPath: string;
  osType: string;
  osVersion: string;
  appVersion: string;
  deviceName: string;
  vez: string;
  /** How many tasks of a priority transfer at once. */
  priority2ChannelCount?: Record<1 | 2, number>;
}

export interface DownloadFinish extends TaskFinish {
  /** Where the file lies that a guarded download has replaced. */
  recoveryPath?: string;
  /** What was read back of the file while it was written; not always known. */
  content?: FileContent;
}

export interface DownloadProgress {
  taskId: number;
  /** Never falls. */
  downloadedSize: number;
  /** In bytes per second. */
  speed: number;
  exSpeed: number;
  adSpeed: number;
}

export interface DownloadCallbacks {
  /** Once for each start, and never after a stop. */
  onFinish(finish: DownloadFinish): void;
  onProgress(progress: DownloadProgress): void;
  onTraceLog(line: TraceLine): void;
  onCancelled(report: unknown): void;
}

/** The engine's requests, which the host sends. */
export interface SessionHooks {
  onGet(request: {
    requestId: number;
    url: string;
    header: Record<string, string>;
    /** 0 for no limit. */
    timeoutSecs: number;
  }): void;
  onPost(request: { requestId: number; url: string; header: Record<string, string>; data: string }): void;
  /** The answer is no longer wanted. */
  onClose(requestId: number): void;
}

export interface DownloadTaskParams {
  uin: number;
  /** 0 while unknown. */
  fileSize: number;
  fileName: string;
  /** The folder of the target. */
  filePath: string;
  /** Two tasks with one key are the same to the engine. */
  key: string;
  url: string;
  /** To connect to before the name is looked up; or empty. */
  ip: string;
  sha: string;
  /** Of this task alone, in bytes per second; 0 for none. */
  speedLimit: number;
  highPriority: boolean;
  /** The most connections for the file. */
  channelCount: number;
  blockSize: number;
  header?: { Cookie: string };
}

/** What the engine knows of the file that a guarded download will replace. */
export interface TargetCapture {
  readonly path: string;
  /** Times in nanoseconds. */
  readonly version: Record<'dev' | 'ino' | 'size' | 'mtimeNs' | 'ctimeNs', bigint>;
}

export interface DownloadTaskActivity {
  /** The engine holds the task, waiting or running. */
  enqueued: boolean;
  /** Once it transfers: milliseconds since its last new byte. */
  claimedIdleMs?: number;
  /** While it waits: milliseconds since any task got a new byte. */
  poolIdleMs?: number;
  /** The task is held back on purpose. */
  constrained: boolean;
}

export interface DownloadEngine {
  init(config: DownloadEngineConfig, callbacks: DownloadCallbacks, hooks: SessionHooks): Promise<void>;
  setNetType(type: number): void;
  speedUp(): Promise<void>;
  /** At most two connections a file. */
  speedDown(): Promise<void>;
  setChannelCount(priority: 1 | 2, count: number): void;
  /** Touches no file before the start. */
  createDownloadTask(params: DownloadTaskParams): Promise<number>;
  captureDownloadTarget(path: string): Promise<TargetCapture>;
  createGuardedDownloadTask(params: DownloadTaskParams, capture: TargetCapture): Promise<number>;
  removeDownloadRecovery(recoveryPath: string): Promise<void>;
  startTask(taskId: number): Promise<void>;
  /** Once it resolves, the engine writes neither the target nor its checkpoint. */
  stopTask(taskId: number): Promise<void>;
  getDownloadTaskActivity(taskId: number): DownloadTaskActivity | undefined;
  /** Until the answer settles, the host pauses the response. */
  sessionDataCb(requestId: number, bytes: Uint8Array): void | Promise<void>;
  sessionProgressCb(requestId: number, received: number, total: number): void;
  sessionResultCb(requestId: number, code: number, message: string, body: Uint8Array): void;
  /** The host holds the body back for so long; 0 when it goes on. */
  sessionSetReadPause(requestId: number, milliseconds: number): void;
  /** Without effect: the host opens the connections. */
  setProxy(host: string, port: number, user: string, password: string): void;
  fini(): Promise<void>;
  forceQuit(): void;
}

// --- uploads

export interface UploadEngineConfig {
  localPath: string;
  osType: string;
  osVersion: string;
  appVersion: string;
  vez: string;
  isRdm: boolean;
  appid: number;
  /** Blocks on their way, over all files. */
  maxThreadCount: number;
  allowInsecureTls: boolean;
}

export interface UploadProgress {
  taskId: number;
  /** Bytes given to the socket. */
  uploadedSize: number;
  speed: number;
  exSpeed: number;
  adSpeed: number;
  flowState: number;
}

export interface ShaProgress {
  fileId: string;
  totalSize: number;
  calcedSize: number;
}

export interface ShaFinish {
  fileId: string;
  /** 0, or 40001 for a file that can't be read. */
  retCode: number;
  /** The SHA-1 of the file from its beginning to the end of each block, in lower-case hex. */
  shas: string[];
  fileSize: number;
  /** The file before it was read; another one after each change. */
  version?: FileVersion;
}

export interface UploadFinish extends TaskFinish {
  /** The server has refused, and the code is its own. */
  isRefusal?: true;
}

export interface UploadCallbacks {
  onFinish(finish: UploadFinish): void;
  onProgress(progress: UploadProgress): void;
  onCalcShaProgress(progress: ShaProgress): void;
  onCalcShaFinish(finish: ShaFinish): void;
  onCancelled(report: unknown): void;
}

export interface UploadTaskParams {
  uin: number;
  fileId: string;
  filePath: string;
  checkKey: string;
  /** As `ShaFinish` tells them. */
  fileSize: number;
  sha: string[];
  /** Whether somebody has written to the file since then. */
  hasChanged?(): Promise<boolean>;
  serverName: string;
  serverIp: string;
  serverPort: number;
  sliceSize: number;
  uploadExInfo: string;
  channelCount: number;
  extChannelCount: number;
  cmdTime: number;
  cpsTime: number;
  shaTime: number;
  /** It waits for no turn of another file. */
  goesFirst?: boolean;
  bypassSpeedLimit?: boolean;
}

/** All of it acts at once, and may throw. */
export interface UploadEngine {
  init(config: UploadEngineConfig, callbacks: UploadCallbacks): void;
  setTestUploadEnv(isTest: boolean): void;
  setNetType(type: number): void;
  vipSpeedup(): void;
  setMaxThreadCount(count: number): void;
  /** For all files together, in bytes per second; 0 for none. */
  setSpeedLimit(bytesPerSecond: number): void;
  createUploadTask(params: UploadTaskParams): number;
  startTask(taskId: number): void;
  /** No finish comes any more. */
  stopTask(taskId: number): void;
  /** The server is taking the file over: that can't be taken back, and a finish is sure to come. */
  isCommitting(taskId: number): boolean;
  /** Within the last five seconds it has moved, or waited for its turn. */
  hasRecentUploadActivity(taskId: number): boolean;
  startCalcSha(fileId: string, blockSize: number, path: string): void;
  stopCalcSha(fileId: string): void;
  setHttpProxy(url: string, port: number, user: string, password: string): void;
  fini(): void;
}
