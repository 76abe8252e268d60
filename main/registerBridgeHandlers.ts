import { registerRetiredHandlers } from './bridge/retiredHandlers';
import { registerAlbumCacheHandlers } from './diskCache/albumCacheHandlers';
import { registerDiskCacheHandlers } from './diskCache/diskCacheHandlers';
import { registerPageCacheHandlers } from './diskCache/pageCacheHandlers';
import { registerFileHandlers } from './localFiles/fileHandlers';
import { registerFolderExpandHandlers } from './localFiles/folderExpandHandlers';
import { registerTorrentHandlers } from './localFiles/torrentHandlers';
import { registerClipboardHandlers } from './native/clipboard/clipboardHandlers';
import { registerEditCopyHandlers } from './nativeOpen/editCopyHandlers';
import { registerNativeOpenHandlers } from './nativeOpen/nativeOpenHandlers';
import { registerCookieHandlers } from './network/cookieHandlers';
import { registerNetworkHandlers } from './network/networkHandlers';
import { registerCacheResetHandlers } from './settings/cacheResetHandlers';
import { registerSettingsHandlers } from './settings/settingsHandlers';
import { registerTransferSettingsHandlers } from './settings/transferSettingsHandlers';
import { registerAuthHandlers } from './signIn/authHandlers';
import { registerIndependentPasswordHandlers } from './signIn/independentPasswordHandlers';
import { registerDownloadHandlers } from './transfer/downloadHandlers';
import { registerTransferCancelHandlers } from './transfer/transferCancelHandlers';
import { registerUploadHandlers } from './transfer/uploadHandlers';
import { registerUpdateHandlers } from './update/updateHandlers';
import { registerNotificationHandlers } from './windows/notificationHandlers';
import { registerQuitHandlers } from './windows/quitHandlers';
import { registerShellHandlers } from './windows/shellHandlers';
import { registerWindowHandlers } from './windows/windowHandlers';

const groups = [
  registerFileHandlers,
  registerFolderExpandHandlers,
  registerTorrentHandlers,
  registerClipboardHandlers,
  registerWindowHandlers,
  registerAuthHandlers,
  registerUpdateHandlers,
  registerShellHandlers,
  registerQuitHandlers,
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
  registerNativeOpenHandlers,
  registerEditCopyHandlers,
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
