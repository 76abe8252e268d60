import type { RequestService } from '../../foundation/request/RequestService';
import type { InstantUploadRequest } from '../model/records';

/** The service's commands for transfers. */
export declare class TransferApi {
  constructor(needs: { request: Pick<RequestService, 'webapp'> });
  checkInstantUpload(request: InstantUploadRequest): Promise<unknown>;
}
