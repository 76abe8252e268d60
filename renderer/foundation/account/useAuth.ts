import { useCallback, useEffect, useState } from 'react';
import { useService } from '../container/useService';
import { useAppSelector } from '../store/appState';
import { selectAuthError, selectAuthStatus } from '../store/selectors';
import { authServiceToken } from './AuthService';

/** The session for the screens. The first screen that asks restores it. */
export function useAuth() {
  const service = useService(authServiceToken);
  const [loaded, setLoaded] = useState(false);
  const [loginProvider, setLoginProvider] = useState(() => service.getLoginProvider());

  useEffect(() => service.subscribeCredential(() => setLoginProvider(service.getLoginProvider())), [service]);

  useEffect(() => {
    let isGone = false;
    void service.restoreSession().then(() => {
      if (!isGone) setLoaded(true);
    });
    return () => {
      isGone = true;
    };
  }, [service]);

  const restoreSession = useCallback(async () => {
    setLoaded(false);
    const signedIn = await service.restoreSession();
    setLoaded(true);
    return signedIn;
  }, [service]);

  return {
    loaded,
    isAuthenticated: useAppSelector(selectAuthStatus) === 'authenticated',
    errorMessage: useAppSelector(selectAuthError),
    logoutRequired: useAppSelector(state => state.auth.webLogoutRequired) ?? false,
    loginProvider,
    uin: useAppSelector(state => state.auth.uin),
    restoreSession,
    logout: useCallback(() => service.logout(), [service]),
    buildAuthJumpUrl: useCallback((address: string) => service.buildAuthJumpUrl(address), [service]),
    getAccountKind: useCallback(() => service.getAccountKind(), [service]),
    getSessionGeneration: service.getSessionGeneration,
  };
}
