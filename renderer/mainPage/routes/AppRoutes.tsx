import { useEffect } from 'react';
import { Navigate, Route, Routes, useLocation } from 'react-router';
import { channels } from '../../../bridge/channels';
import { authServiceToken } from '../../foundation/account/AuthService';
import { useAuth } from '../../foundation/account/useAuth';
import { useService } from '../../foundation/container/useService';
import { setBlockingOverlayListener } from '../../foundation/page/blockingOverlay';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { StartupPlaceholder } from '../../kit';
import { PdfConvertHost } from '../../pdf/PdfConvertHost';
import { beaconRouteTab } from '../../telemetry/usageBeacon';
import { DownloadLocationPromptHost } from '../../transfer/downloadPath/DownloadLocationPromptHost';
import { useDeepLinkDownload } from '../deepLinks/useDeepLinkDownload';
import { useDeepLinkPlayback } from '../deepLinks/useDeepLinkPlayback';
import { AppShell } from '../frame/AppShell';
import { AuthGuard } from './AuthGuard';
import { KeepAliveOutlet } from './KeepAliveOutlet';
import { framedPages, HomeSkeletonPage, startPath } from './pages';
import { SecondaryPasswordGuard } from './SecondaryPasswordGuard';
import { SecondaryPasswordPage } from './SecondaryPasswordPage';

/** Which screen belongs to which path, and who may see it. */
export function AppRoutes() {
  const { loaded, isAuthenticated } = useAuth();
  const { pathname } = useLocation();
  const { ipc } = usePlatform();
  useDeepLinkDownload();
  useDeepLinkPlayback();
  useSignInWindow(loaded && !isAuthenticated);

  useEffect(() => {
    setBlockingOverlayListener(isBlocked => ipc.send(channels.tab.setBarVisible, !isBlocked));
    return () => setBlockingOverlayListener();
  }, [ipc]);
  useEffect(() => beaconRouteTab(pathname), [pathname]);

  if (!loaded) return <StartupPlaceholder />;
  return (
    <>
      <DownloadLocationPromptHost />
      <Routes>
        <Route
          path="/verify-pwd"
          element={
            <AuthGuard>
              <SecondaryPasswordPage />
            </AuthGuard>
          }
        />
        <Route
          element={
            <AuthGuard>
              <SecondaryPasswordGuard>
                <AppShell>
                  <PdfConvertHost>
                    <KeepAliveOutlet />
                  </PdfConvertHost>
                </AppShell>
              </SecondaryPasswordGuard>
            </AuthGuard>
          }
        >
          {Object.entries(framedPages).map(([path, element]) => (
            <Route key={path} path={path} element={element} />
          ))}
        </Route>
        <Route path="/home" element={<HomeSkeletonPage />} />
        <Route path="*" element={<Navigate replace to={startPath} />} />
      </Routes>
    </>
  );
}

/** Without an account this page is of no use: has the host show its sign-in window instead. */
function useSignInWindow(isSignedOut: boolean): void {
  const { auth } = usePlatform();
  const service = useService(authServiceToken);
  useEffect(() => {
    if (!isSignedOut) return;
    void auth.getCredential().then(credential => {
      if (!credential) service.handleSessionExpired();
    });
  }, [isSignedOut, auth, service]);
}
