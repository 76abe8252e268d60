import type { ShellWindow } from '../../shell/types';

/** The window in which desktop notifications appear. */
export class NotificationPopup {
  init(): void {}

  isNotificationWindow(_window: ShellWindow): boolean {
    return false;
  }
}
