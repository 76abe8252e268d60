import { registerDownloadHandlers } from '../transfer/downloadHandlers';
import { registerTransferCancelHandlers } from '../transfer/transferCancelHandlers';
import { registerUploadHandlers } from '../transfer/uploadHandlers';
import { registerAlbumCacheHandlers } from './albumCacheHandlers';
import { registerAuthHandlers } from './authHandlers';
import { registerCacheResetHandlers } from './cacheResetHandlers';
import { registerClipboardHandlers } from './clipboardHandlers';
import { registerCookieHandlers } from './cookieHandlers';
import { registerDiskCacheHandlers } from './diskCacheHandlers';
import { registerFileHandlers } from './fileHandlers';
import { registerFolderExpandHandlers } from './folderExpandHandlers';
import { registerIndependentPasswordHandlers } from './independentPasswordHandlers';
import { registerNetworkHandlers } from './networkHandlers';
import { registerNotificationHandlers } from './notificationHandlers';
import { registerPageCacheHandlers } from './pageCacheHandlers';
import { registerRetiredHandlers } from './retiredHandlers';
import { registerSettingsHandlers } from './settingsHandlers';
import { registerShellHandlers } from './shellHandlers';
import { registerTorrentHandlers } from './torrentHandlers';
import { registerTransferSettingsHandlers } from './transferSettingsHandlers';
import { registerUpdateHandlers } from './updateHandlers';
import { registerWindowHandlers } from './windowHandlers';

const groups = [
  registerFileHandlers,
  registerFolderExpandHandlers,
  registerTorrentHandlers,
  registerClipboardHandlers,
  registerWindowHandlers,
  registerAuthHandlers,
  registerUpdateHandlers,
  registerShellHandlers,
  registerCookieHandlers,
  registerNotificationHandlers,
  registerNetworkHandlers,
  registerIndependentPasswordHandlers,
  registerSettingsHandlers,
  registerTransferSettingsHandlers,
  registerCacheResetHandlers,
  registerDiskCacheHandlers,
  registerAlbumCacheHandlers,
  registerPageCacheHandlers,
  registerRetiredHandlers,
  registerUploadHandlers,
  registerDownloadHandlers,
  registerTransferCancelHandlers,
];

type NeedsOfAll<Group> = (
  Group extends (needs: infer Needs) => void
    ? (needs: Needs) => void
    : never
) extends (needs: infer All) => void
  ? All
  : never;

/** Serves the operations that are bound to no window, once, at start. Each group says what it needs of the host. */
export function registerBridgeHandlers(needs: NeedsOfAll<(typeof groups)[number]>): void {
  for (const register of groups) register(needs);
}
