import { setupWindowChrome } from '../foundation/page/windowChrome';
import { startRenderer } from './startRenderer';

if (navigator.platform.startsWith('Win')) document.documentElement.classList.add('os-windows');
setupWindowChrome();
startRenderer();
