import type { QuitByHand } from '../lifecycle/QuitByHand';
import { createStartupWindow } from './createStartupWindow';
import { MainWindow, type MainWindowNeeds } from './MainWindow';
import { NotificationPopup } from './NotificationPopup';
import { SingleWindow } from './SingleWindow';
import { Tray } from './Tray';
import { WebWindows } from './WebWindows';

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
  return {
    openStartupWindow: () => createStartupWindow(needs, needs.theme()),
    mainWindow: new MainWindow({ ...needs, settingsWindow, tray }),
    settingsWindow,
    netDiagWindow: new SingleWindow(needs, 'network-diag', { width: 860, height: 680, title: '网络诊断' }),
    webWindows: new WebWindows(needs),
    notificationPopup: new NotificationPopup(needs),
    tray,
  };
}
