import type { ApiClient } from '../../foundation/request/ApiClient';
import { createRequestService } from '../../foundation/request/RequestService';
import type { TransferServiceDeps } from '../serviceDeps';
import { InstantUploadService } from '../upload/InstantUploadService';
import { TransferApi } from '../upload/TransferApi';
import { TransferService } from './TransferService';

interface BundleOptions extends Omit<TransferServiceDeps, 'uploadService' | 'transferApi'> {
  apiClient: ApiClient;
  defaultAppId: number;
}

export interface TransferServiceBundle {
  transferService: TransferService;
  uploadService: InstantUploadService;
}

/** The transfer service with what it asks the cloud. */
export function createTransferServiceBundle({
  apiClient,
  defaultAppId,
  ...deps
}: BundleOptions): TransferServiceBundle {
  const transferApi = new TransferApi({
    getSafeToken: deps.getSafeToken,
    onSafeBoxFailure: deps.onSafeBoxFailure,
    request: createRequestService({
      apiClient,
      defaultAppId,
      getUid: async () => (await deps.platform.auth.getCredential())?.uid,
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
