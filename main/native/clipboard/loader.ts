import { createRequire } from 'node:module';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { textOfError } from '../../../common/textOfError';
import { createMainLogger } from '../../log/logger';
import { type ClipboardMonitor, noopModule } from './ClipboardMonitor';
import { X11ClipboardMonitor } from './X11ClipboardMonitor';

const log = createMainLogger('clipboard-native');

/** The folder of the module builds, by platform and processor. */
const addons: Record<string, string> = {
  'darwin-arm64': 'mac/arm64',
  'darwin-x64': 'mac/x64',
  'win32-x64': 'win/x64',
  'win32-ia32': 'win/win32',
};

function getAddonPath(platform = process.platform, processor = process.arch): string | undefined {
  const folder = addons[`${platform}-${processor}`];
  const here = path.dirname(fileURLToPath(import.meta.url));
  return folder && path.join(here, 'native/clipboard/bin', folder, 'clipboard_monitor.node');
}

function loadNativeModule(): ClipboardMonitor | undefined {
  if (process.platform === 'linux') return new X11ClipboardMonitor();
  const file = getAddonPath();
  if (!file) {
    log.warn(`[clipboard-monitor] Unsupported platform: ${process.platform}-${process.arch}`);
    return undefined;
  }
  try {
    const loaded = createRequire(import.meta.url)(file) as ClipboardMonitor;
    log.info(`[clipboard-monitor] Loaded native addon from: ${file}`);
    return loaded;
  } catch (error) {
    const reason = textOfError(error);
    log.warn(`[clipboard-monitor] Failed to load native addon from: ${file} ${reason}`);
    return undefined;
  }
}

/** The system's module, or one that reports an empty clipboard. */
export const getClipboardMonitor = (): ClipboardMonitor => loadNativeModule() ?? noopModule;
