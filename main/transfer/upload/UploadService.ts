import type { UploadInfo } from '../../../common/transferInputs';
import type { UploadEngine } from '../../../engine';
import type { EngineEventCallback } from '../TransferEngineEvent';

interface UploadServiceNeeds {
  engine: UploadEngine;
  /** Of the client. */
  version: string;
  /** As asked for; at most ten blocks are on their way at once. */
  poolSize: number;
  /** In bytes per second; 0 for none. */
  speedLimit?: number;
}

export interface UploadOrder {
  taskId: string;
  filePath: string;
  callback: EngineEventCallback;
  /** Throws when nobody wants the task any more. */
  assertOwner?(fileId: string): void;
}

/** A task of the engine comes to be after the current turn, so that a stop in the same turn wins. */
export interface UploadRegistration {
  fileId: string;
  ready: Promise<void>;
}

/** Brings local files into the cloud, and works out their hashes first. */
export class UploadService {
  constructor(private readonly needs: UploadServiceNeeds) {}

  get poolSize(): number {
    return this.needs.poolSize;
  }

  /** Answers the size in effect. */
  applyMaxThreadCount(_count: number): number {
    return this.poolSize;
  }

  /** Another account ends all that runs. */
  setContext(_account: { uin: string }): void {}

  /** In bytes per second, for all uploads together; 0 for none. */
  setSpeedLimit(_bytesPerSecond: number): void {}

  setProxy(_proxy: { proxyUrl: string; proxyPort: number; proxyUser: string; proxyPassword: string }): void {}

  createEncrypt(_order: UploadOrder): UploadRegistration {
    throw new Error('Not served yet');
  }

  startEncrypt(_fileId: string, _blockSize: number): void {}

  /** No event follows. */
  stopEncrypt(_fileId: string): void {}

  createUpload(
    _order: UploadOrder & { uploadInfo: UploadInfo; bypassSpeedLimit?: boolean },
  ): UploadRegistration {
    throw new Error('Not served yet');
  }

  startUpload(_fileId: string): void {}

  /** No event follows. */
  stopUpload(_fileId: string): void {}

  destroy(): void {}
}
