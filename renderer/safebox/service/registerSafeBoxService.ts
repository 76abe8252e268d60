import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { getClientAppId } from '../../foundation/helpers/clientAppId';
import { apiClientToken } from '../../foundation/request/ApiClient';
import { createRequestService } from '../../foundation/request/RequestService';
import { SafeBoxApi } from '../api/SafeBoxApi';
import { SafeBoxService, type SafeBoxServiceNeeds, safeBoxServiceToken } from './SafeBoxService';

type SafeBoxNeeds = Pick<PageParts, 'platform' | 'store'> &
  Pick<SafeBoxServiceNeeds, 'prepareMoveIn' | 'onBoxListed' | 'onErased' | 'onClosed'>;

/** For the main window and for the settings, each with an `apiClientToken` of its own. */
export const registerSafeBoxService = (
  container: ServiceContainer,
  { platform, store, prepareMoveIn, onBoxListed, onErased, onClosed }: SafeBoxNeeds,
): void =>
  container.register(safeBoxServiceToken, () => {
    // A refusal in the box ends no session.
    const request = createRequestService({
      apiClient: container.resolve(apiClientToken),
      defaultAppId: getClientAppId(),
    });
    return new SafeBoxService({
      api: new SafeBoxApi(request),
      store,
      nativeOpen: platform.nativeOpen,
      getUid: async () => (await platform.auth.getCredential())?.uid,
      prepareMoveIn,
      onBoxListed,
      onErased,
      onClosed,
    });
  });
