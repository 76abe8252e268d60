import '../../../bridge/page/globals';
import type { PageParts } from '../container/pageParts';
import { createServiceToken, type ServiceContainer } from '../container/ServiceContainer';
import { getClientAppId } from '../helpers/clientAppId';
import { apiClientToken, createApiClient } from '../request/ApiClient';
import { createRequestService, requestServiceToken } from '../request/RequestService';
import { AuthApi } from './AuthApi';
import { AuthService, authServiceToken, signInSettingsOf } from './AuthService';
import { recallAccount } from './accountMemory';
import { ConfirmedUserApi } from './ConfirmedUserApi';
import { UserService, userServiceToken } from './UserService';

const userApiToken = createServiceToken<ConfirmedUserApi>('UserApi');

interface AccountNeeds extends PageParts {
  onLoginSuccess(uid: string): void;
  onLogout(): void;
  onDesktopSessionVerified(uid: string): void;
  /** The service has answered in the name of the session of this number. */
  onUserInfoVerified(generation: number): void;
}

/** The session with the service, and all that is asked in its name. */
export function registerAccountServices(container: ServiceContainer, needs: AccountNeeds): void {
  const { platform, store, userScopedStorage, onLoginSuccess, onLogout } = needs;
  const { dispatch } = store;
  const request = () => container.resolve(requestServiceToken);
  const onSessionExpired = () => container.resolve(authServiceToken).handleSessionExpired();

  container.register(apiClientToken, () =>
    createApiClient({ baseURL: platform.env.get().apiBaseUrl, onSessionExpired }),
  );
  container.register(requestServiceToken, () =>
    createRequestService({
      apiClient: container.resolve(apiClientToken),
      defaultAppId: getClientAppId(),
      onSessionExpired,
    }),
  );
  container.register(userApiToken, () => new ConfirmedUserApi(request()));
  container.register(
    authServiceToken,
    () =>
      new AuthService({
        authApi: new AuthApi(request()),
        userApi: { getUserInfo: () => container.resolve(userApiToken).confirmSession() },
        platform,
        dispatch,
        settings: signInSettingsOf(vdBuild),
        userScopedStorage,
        recallUser: uid => recallAccount(userScopedStorage, uid),
        onLoginSuccess,
        onLogout,
        onDesktopSessionVerified: needs.onDesktopSessionVerified,
        fetchUserInfo: () => container.resolve(userServiceToken).fetchUserInfo({ trial: true }),
      }),
  );
  container.register(
    userServiceToken,
    () =>
      new UserService({
        api: container.resolve(userApiToken),
        dispatch,
        getSessionKey: () => container.resolve(authServiceToken).getSessionGeneration(),
        onUserInfoVerified(generation) {
          if (typeof generation === 'number') needs.onUserInfoVerified(generation);
        },
      }),
  );
}
