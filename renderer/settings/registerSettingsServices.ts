import '../../bridge/page/globals';
import { AuthApi } from '../foundation/account/AuthApi';
import { AuthService, authServiceToken, signInSettingsOf } from '../foundation/account/AuthService';
import { UserApi } from '../foundation/account/UserApi';
import type { PageParts } from '../foundation/container/pageParts';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { getClientAppId } from '../foundation/helpers/clientAppId';
import { apiClientToken, createApiClient } from '../foundation/request/ApiClient';
import { createRequestService, requestServiceToken } from '../foundation/request/RequestService';
import { registerSafeBoxService } from '../safebox/service/registerSafeBoxService';

/** The few services that the settings need. The main window keeps the session; here it is only used. */
export function registerSettingsServices(
  container: ServiceContainer,
  parts: Pick<PageParts, 'platform' | 'store'>,
): void {
  const { platform, store } = parts;
  container.register(apiClientToken, () => createApiClient({ baseURL: platform.env.get().apiBaseUrl }));
  container.register(requestServiceToken, () =>
    createRequestService({ apiClient: container.resolve(apiClientToken), defaultAppId: getClientAppId() }),
  );
  container.register(authServiceToken, () => {
    const request = container.resolve(requestServiceToken);
    return new AuthService({
      authApi: new AuthApi(request),
      userApi: new UserApi(request),
      platform,
      dispatch: store.dispatch,
      settings: signInSettingsOf(vdBuild),
    });
  });
  registerSafeBoxService(container, {
    ...parts,
    // The settings window holds no files: it only sets passwords.
    prepareMoveIn: () => Promise.reject(new Error('Nothing moves into the safe box here')),
    onBoxListed() {},
    onErased() {},
    onClosed() {},
  });
}
