import type { DownloadEngine } from '../../../engine';
import type { EngineEventCallback, EngineFrame } from '../TransferEngineEvent';
import type { FullDownloadInfo } from './DownloadRecord';
import type { DownloadTargetJournal } from './targetRecords';

interface DownloadServiceNeeds {
  engine: DownloadEngine;
  /** Of the client. */
  version: string;
  poolSize: number;
  /** In bytes per second; 0 for none. */
  speedLimit?: number;
}

export interface DownloadOrder {
  taskId: string;
  savePath: string;
  downloadInfo: FullDownloadInfo;
  allowOverwrite: boolean;
  callback: EngineEventCallback;
  /** What an earlier start of the task has answered. */
  resumePath?: string;
  overwriteIdentity?: string;
  checkpointVersion?: string;
  requireExistingCheckpoint?: boolean;
  journal?: DownloadTargetJournal;
}

export interface CreatedDownload {
  fileId: string;
  filename: string;
  targetPath: string;
  downloadOverwriteIdentity?: string;
  downloadCheckpointVersion: string;
}

/** Brings cloud files to the local disk. */
export class DownloadService {
  constructor(private readonly needs: DownloadServiceNeeds) {}

  /** How many downloads transfer at once. */
  get poolSize(): number {
    return this.needs.poolSize;
  }

  get vipSpeedUp(): boolean {
    return false;
  }

  async setVipSpeedUp(_on: boolean): Promise<void> {}

  /** Answers the size in effect. */
  async applyChannelCount(_count: number): Promise<number> {
    return this.poolSize;
  }

  setContext(_account: { uin: string }): void {}

  /** Takes the progress of all downloads; the latest sink gets everything. */
  setTotalCallback(_sink: (frames: EngineFrame[]) => void): void {}

  /** Fixes the target. Throws what refuses it; whatever fails later comes as the one "fail" event. */
  createDownload(_order: DownloadOrder): CreatedDownload {
    throw new Error('Not served yet');
  }

  startDownload(_fileId: string): void {}

  /** No event follows. Answers when the engine has let go of the files; nothing when there was nothing to stop. */
  stopDownload(_fileId: string, _discardPartial = false): Promise<boolean> | undefined {
    return undefined;
  }

  /** As a stop, but the download can go on. */
  pauseDownload(_fileId: string): Promise<boolean> | undefined {
    return undefined;
  }

  resumeDownload(_fileId: string): boolean {
    return false;
  }

  /** In bytes per second; 0 for none. */
  setSpeedLimit(_bytesPerSecond: number): void {}

  setProxy(_proxy: { proxyUrl: string; proxyPort: number; proxyUser: string; proxyPassword: string }): void {}

  /** Answers the path that the file got. */
  async writeEmptyFile(_file: string, _overwrite: boolean, _resumePath?: string): Promise<string> {
    throw new Error('Not served yet');
  }

  /** True when every file has been let go. */
  async shutdownForQuit(): Promise<boolean> {
    return true;
  }

  destroy(): void {}

  forceQuit(): void {}
}
