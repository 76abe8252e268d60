import type { UploadInfo } from '../../../common/transferInputs';
import type { EngineEventCallback } from '../TransferEngineEvent';

export interface UploadOrder {
  taskId: string;
  filePath: string;
  callback: EngineEventCallback;
  /** Throws when nobody wants the task any more. */
  assertOwner?(): void;
}

export interface FileUploadOrder extends UploadOrder {
  /** As it was when the file was hashed. */
  fileSize: number;
  fileMark?: string;
  goesFirst?: boolean;
  uploadInfo: UploadInfo & { channelCount: number };
  bypassSpeedLimit?: boolean;
}
