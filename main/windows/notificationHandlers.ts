import { channels } from '../../bridge/channels';
import type { Shell } from '../../shell/types';
import { textOrNothing } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import type { SettingsStore } from '../settings/SettingsStore';
import type { NotificationPopup } from './NotificationPopup';

interface NotificationHandlerNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  settings: SettingsStore;
  notificationPopup: NotificationPopup;
}

/** Serves what pages show on the desktop: notifications, and the number on the dock's icon. */
export function registerNotificationHandlers(needs: NotificationHandlerNeeds): void {
  const { shell, registry, settings, notificationPopup } = needs;

  registry.handle(channels.notification.show, (_page, notification) => {
    const { tag, title, body, icon, fileName, isFolder, actionLabel, count, thumbPath } =
      Object(notification);
    const id = textOrNothing(tag) ?? `notif-${Date.now()}`;
    if (settings.getNotification().enabled === true) {
      notificationPopup.show({
        id,
        title: String(title ?? ''),
        body: textOrNothing(body),
        icon: textOrNothing(icon),
        fileName: textOrNothing(fileName),
        isFolder: isFolder === true,
        actionLabel: textOrNothing(actionLabel),
        count: typeof count === 'number' ? count : undefined,
        thumbPath: textOrNothing(thumbPath),
      });
    }
    return id;
  });

  registry.handle(channels.tray.setBadge, (_page, badge) => {
    if (process.platform === 'darwin') shell.app.setDockBadge(textOrNothing(badge) ?? '');
  });
}
