import { startRenderer } from '../shell/startRenderer';
import { setupWindowChrome } from '../shell/windowChrome';

if (navigator.platform.startsWith('Win')) document.documentElement.classList.add('os-windows');
setupWindowChrome();
startRenderer();
