import { setupWindowChrome } from '../foundation/page/windowChrome';
import { followZoom } from './frame/followZoom';
import { startRenderer } from './startRenderer';

if (navigator.platform.startsWith('Win')) document.documentElement.classList.add('os-windows');
setupWindowChrome();
followZoom();
startRenderer();
