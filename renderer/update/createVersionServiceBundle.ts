import type { VersionIdentity } from '../../common/updatePolicy';
import { createVersionRequestSigner } from '../../common/version/requestSigner';
import { VersionGuard } from '../../common/version/VersionGuard';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { RequestService } from '../foundation/request/RequestService';
import type { AppStore } from '../foundation/store/appState';
import { SignedVersionRequest } from './SignedVersionRequest';
import { VersionPolicyService } from './VersionPolicyService';
import { VersionReporter } from './VersionReporter';

interface VersionServiceNeeds {
  requestService: RequestService;
  versionIdentity: VersionIdentity;
  deviceIdProvider: { getDeviceId(): string };
  platform: Pick<PlatformAdapter, 'storage'>;
  getCredential(): Promise<{ uid: string; uidKey?: string } | undefined>;
  dispatch: AppStore['dispatch'];
  apiBaseUrl: string;
  appKey: string;
}

/** What the host does about versions, for pages. The host's own guard is the one in force. */
export function createVersionServiceBundle(needs: VersionServiceNeeds) {
  const { requestService, versionIdentity, deviceIdProvider, platform, getCredential, dispatch } = needs;
  const signer = createVersionRequestSigner({ appKey: needs.appKey, getCredential });
  const shared = {
    request: new SignedVersionRequest({ requestService, signer, basePath: needs.apiBaseUrl }),
    identity: versionIdentity,
    getDeviceId: () => deviceIdProvider.getDeviceId(),
    getAccountId: async () => (await getCredential())?.uid ?? '',
    dispatch,
  };
  const policyService = new VersionPolicyService({ ...shared, storage: platform.storage });
  return {
    reporter: new VersionReporter(shared),
    policyService,
    guard: new VersionGuard({
      fetchPolicy: () => policyService.fetchPolicy(),
      readCachedPolicy: () => policyService.readCachedPolicy(),
      versionIdentity,
    }),
  };
}

export type VersionServiceBundle = ReturnType<typeof createVersionServiceBundle>;
