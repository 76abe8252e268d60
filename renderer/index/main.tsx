import { setupWindowChrome } from '../shell/windowChrome';
import { startRenderer } from '../shell/startRenderer';

if (navigator.platform.startsWith('Win')) document.documentElement.classList.add('os-windows');
setupWindowChrome();
startRenderer();
