import { existsSync } from 'node:fs';
import path from 'node:path';
import { Signal } from '../../shell/signal';
import type { Shell, ShellTray, ShellWindow } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import { bringWindowToFront } from './bringWindowToFront';

const log = createMainLogger('trayManager');

interface TrayNeeds {
  shell: Shell;
  /** The folder of the icons. */
  resources: string;
  checkForUpdates(): void;
  quit(): void;
}

/** The icon in the system's tray. A new main window brings a new one, and it goes as soon as the client is to quit. */
export class Tray {
  /** Somebody wants to see the client, and its main window has gone. */
  readonly called = new Signal();
  private tray: ShellTray | null = null;

  constructor(private readonly needs: TrayNeeds) {
    needs.shell.app.quitRequested.on(() => this.destroyTray());
  }

  createTray(mainWindow: ShellWindow, switchAccount: () => void): void {
    const { shell, checkForUpdates, quit } = this.needs;
    this.destroyTray();
    // While somebody changes accounts, whatever window there is comes to the front, as with another start.
    const show = () => (mainWindow.destroyed ? this.called.emit() : bringWindowToFront(mainWindow));
    const tray = shell.menus.createTray({
      icon: this.icon(),
      tooltip: 'Harbel',
      menu: [
        { kind: 'action', label: '显示主窗口', click: show },
        { kind: 'separator' },
        { kind: 'action', label: `当前版本 ${shell.app.version}`, enabled: false, click: () => {} },
        {
          kind: 'action',
          label: '检查更新',
          click() {
            // It offers what is found.
            show();
            checkForUpdates();
          },
        },
        { kind: 'separator' },
        { kind: 'action', label: '切换账号', click: switchAccount },
        { kind: 'action', label: '退出', click: quit },
      ],
    });
    tray.clicked.on(show);
    tray.doubleClicked.on(show);
    if (process.platform === 'win32') tray.rightClicked.on(() => tray.popUpMenu());
    this.tray = tray;
    log.info('tray created');
  }

  private destroyTray(): void {
    this.tray?.destroy();
    this.tray = null;
  }

  private icon(): string {
    const file = (name: string) => path.join(this.needs.resources, name);
    const own = file(process.platform === 'darwin' ? 'trayIconTemplate.png' : 'trayIcon.ico');
    if (existsSync(own)) return own;
    log.warn(`tray icon file missing or invalid: ${own}`);
    return file('trayIcon.png');
  }
}
