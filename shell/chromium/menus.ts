import type { MenuItem, ShellLog, ShellMenus, ShellTray, TrayOptions } from '../types';
import type { Bus } from './bus';
import type { Extension } from './extension';
import type { Accelerator } from './keys';
import { Tray } from './tray/tray';
import { TrayWatcher } from './tray/trayWatcher';

interface MenuNeeds {
  /** The client's name, as the desktop lists its tray icon. */
  name: string;
  sessionBus: Bus;
  extension: Extension;
  setAccelerators(accelerators: Accelerator[]): void;
  log: ShellLog;
}

export class Menus implements ShellMenus {
  private readonly watcher: TrayWatcher;
  private trays = 0;

  constructor(private readonly needs: MenuNeeds) {
    this.watcher = new TrayWatcher(needs);
  }

  /** No menu is drawn here, so only the entries with a key can be used. */
  setApplicationMenu(menu: MenuItem[]): void {
    this.needs.setAccelerators(acceleratorsIn(menu));
  }

  createTray(options: TrayOptions): ShellTray {
    const busName = `org.kde.StatusNotifierItem-${process.pid}-${++this.trays}`;
    return new Tray(options, { ...this.needs, busName, watcher: this.watcher });
  }

  hasTray(): Promise<boolean> {
    return this.watcher.isThere();
  }
}

function acceleratorsIn(items: MenuItem[]): Accelerator[] {
  return items.flatMap(item => {
    if (item.kind === 'submenu') return acceleratorsIn(item.items);
    if (item.kind !== 'action' || !item.key || item.enabled === false) return [];
    return [{ key: item.key, press: () => item.click() }];
  });
}
