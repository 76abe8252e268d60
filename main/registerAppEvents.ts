import type { Shell, ShellWindow } from '../shell/types';
import type { DeepLinks } from './lifecycle/DeepLinks';
import type { GracefulQuit } from './lifecycle/GracefulQuit';
import type { AccountSwitch } from './signIn/AccountSwitch';
import { bringWindowToFront } from './windows/bringWindowToFront';
import type { NotificationPopup } from './windows/NotificationPopup';
import type { Tray } from './windows/Tray';

interface AppEventNeeds {
  shell: Shell;
  quit: GracefulQuit;
  deepLinks: DeepLinks;
  tray: Tray;
  notificationPopup: NotificationPopup;
  accountSwitch: AccountSwitch;
  /** False until the start-up has let this version go on. */
  isMainWindowAllowed(): boolean;
  openSignInWindow(signedIn: (signInWindow: ShellWindow) => void): void;
  openMainWindow(previous: ShellWindow): void;
}

/** What quitting, closing the last window and calling the application again do. */
export function registerAppEvents(needs: AppEventNeeds): void {
  const { shell, quit, deepLinks, notificationPopup, accountSwitch } = needs;

  shell.app.quitRequested.on(() => quit.setQuitting(true));

  shell.app.allWindowsClosed.on(() => {
    // The sign-in window has gone without a sign-in, and so have the old account's windows.
    if (accountSwitch.isSwitching()) accountSwitch.cancelAccountSwitch();
    // Before that, the start goes on when somebody has answered its question.
    else if (needs.isMainWindowAllowed() && process.platform !== 'darwin') shell.app.quit();
  });

  const comeToFront = () => {
    if (deepLinks.focusMainWindow()) return;
    const window = shell.windows
      .all()
      .find(open => !open.destroyed && !notificationPopup.isNotificationWindow(open));
    if (window) bringWindowToFront(window);
    else if (needs.isMainWindowAllowed()) needs.openSignInWindow(needs.openMainWindow);
  };
  shell.app.activated.on(comeToFront);
  shell.app.secondLaunch.on(comeToFront);
  shell.app.addressOpened.on(comeToFront);
  needs.tray.called.on(comeToFront);
}
