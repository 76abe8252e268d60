import type { QuitByHand } from '../lifecycle/QuitByHand';
import { createStartupWindow } from './createStartupWindow';
import { MainWindow, type MainWindowNeeds } from './MainWindow';
import { NotificationPopup } from './NotificationPopup';
import { registerNotificationHandlers } from './notificationHandlers';
import { registerQuitHandlers } from './quitHandlers';
import { SingleWindow } from './SingleWindow';
import { registerShellHandlers } from './shellHandlers';
import { Tray } from './Tray';
import { WebWindows } from './WebWindows';
import { registerWindowHandlers } from './windowHandlers';

interface WindowsNeeds extends Omit<MainWindowNeeds, 'settingsWindow' | 'tray'> {
  /** The folder of the icons. */
  resources: string;
  quitByHand: QuitByHand;
}

/** Makes all windows but those in which people sign in. None opens yet. */
export function createWindows(needs: WindowsNeeds) {
  const { shell, quitByHand, upgradeService } = needs;
  const settingsWindow = new SingleWindow(needs, 'settings', {
    width: 840,
    height: 560,
    title: '设置',
    resizable: false,
    minimizable: false,
    maximizable: false,
    fullScreenable: false,
  });
  const tray = new Tray({
    shell,
    resources: needs.resources,
    checkForUpdates: () => void upgradeService.manualCheck(),
    quit: () => void quitByHand.quit(),
  });
  const webWindows = new WebWindows(needs);
  const notificationPopup = new NotificationPopup(needs);
  return {
    tray,
    openStartupWindow: () => createStartupWindow(needs, needs.theme()),
    mainWindow: new MainWindow({ ...needs, settingsWindow, tray }),
    settingsWindow,
    netDiagWindow: new SingleWindow(needs, 'network-diag', { width: 860, height: 680, title: '网络诊断' }),
    notificationPopup,
    serve(): void {
      const served = { ...needs, webWindows, notificationPopup };
      registerWindowHandlers(served);
      registerShellHandlers(served);
      registerNotificationHandlers(served);
      registerQuitHandlers(served);
    },
  };
}
