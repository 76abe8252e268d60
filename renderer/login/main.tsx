import { createRoot } from 'react-dom/client';
import { detectDesktopPlatform } from '../foundation/page/windowChrome';
import { LoginPage } from './LoginPage';

const isWindows = detectDesktopPlatform(navigator.platform) === 'windows';
createRoot(document.getElementById('app')!).render(<LoginPage isWindows={isWindows} />);
