import type { InstantUploadRequest, InstantUploadResult } from '../model/records';
import type { TransferApi } from './TransferApi';

/** Asks whether a file's content is in the cloud already; if not, the answer grants an upload. */
export declare class InstantUploadService {
  constructor(needs: { transferApi: TransferApi });
  checkInstantUpload(request: InstantUploadRequest): Promise<InstantUploadResult>;
  checkInstantUploadBatch(requests: InstantUploadRequest[]): Promise<InstantUploadResult[]>;
}
