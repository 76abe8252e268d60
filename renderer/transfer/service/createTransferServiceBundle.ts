import type { ApiClient } from '../../foundation/request/ApiClient';
import { createRequestService } from '../../foundation/request/RequestService';
import type { TransferServiceDeps } from '../serviceDeps';
import { InstantUploadService } from '../upload/InstantUploadService';
import { TransferApi } from '../upload/TransferApi';
import { TransferService } from './TransferService';

interface BundleOptions extends Omit<TransferServiceDeps, 'uploadService' | 'transferApi' | 'serviceNow'> {
  apiClient: ApiClient;
  defaultAppId: number;
  /** Of the signed-in account, as the page knows it: each file asks, and the host is busy with files. */
  getUid(): string | undefined;
}

export interface TransferServiceBundle {
  transferService: TransferService;
  uploadService: InstantUploadService;
}

/** The transfer service with what it asks the cloud. */
export function createTransferServiceBundle({
  apiClient,
  defaultAppId,
  getUid,
  ...deps
}: BundleOptions): TransferServiceBundle {
  const transferApi = new TransferApi({
    getSafeToken: deps.getSafeToken,
    onSafeBoxFailure: deps.onSafeBoxFailure,
    request: createRequestService({
      apiClient,
      defaultAppId,
      getUid: async () => getUid(),
    }),
  });
  const uploadService = new InstantUploadService({ transferApi });
  const transferService = new TransferService({
    ...deps,
    uploadService,
    transferApi,
    serviceNow: () => apiClient.serviceNow(),
  });
  return { transferService, uploadService };
}
