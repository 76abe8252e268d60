import { createRoot } from 'react-dom/client';
import { detectDesktopPlatform } from '../foundation/page/windowChrome';
import { ErrorBoundary } from '../kit';
import { StartProof } from '../update/StartProof';
import { LoginPage } from './LoginPage';

const isWindows = detectDesktopPlatform(navigator.platform) === 'windows';
createRoot(document.getElementById('app')!).render(
  <ErrorBoundary>
    <LoginPage isWindows={isWindows} />
    <StartProof />
  </ErrorBoundary>,
);
