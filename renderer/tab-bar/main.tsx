import '../../resources/look/tokens.css';
import '../../resources/look/base.css';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { followTheme } from '../foundation/page/followTheme';
import { detectDesktopPlatform } from '../foundation/page/windowChrome';
import { ErrorBoundary } from '../kit/ErrorBoundary';
import { TabBar } from './TabBar';

const platform = detectDesktopPlatform(navigator.platform);
if (platform === 'mac') document.documentElement.setAttribute('data-platform', 'mac');
followTheme();
// Keys are for the page below, also after a click here.
document.addEventListener('mousedown', event => event.preventDefault());

const root = document.getElementById('tab-bar-root');
// The host tells which tab is shown as soon as the page has loaded: by then it must listen.
if (root) {
  const page = (
    <ErrorBoundary small>
      <TabBar isWindows={platform === 'windows'} />
    </ErrorBoundary>
  );
  flushSync(() => createRoot(root).render(page));
}
