import '../../resources/look/tokens.css';
import '../../resources/look/base.css';
import { createRoot } from 'react-dom/client';
import { followTheme } from '../shell/followTheme';
import { detectDesktopPlatform } from '../shell/windowChrome';
import { TabBar } from './TabBar';

const platform = detectDesktopPlatform(navigator.platform);
if (platform === 'mac') document.documentElement.setAttribute('data-platform', 'mac');
followTheme();

const root = document.getElementById('tab-bar-root');
if (root) createRoot(root).render(<TabBar isWindows={platform === 'windows'} />);
