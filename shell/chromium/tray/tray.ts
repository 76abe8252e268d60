import type { MessageBus } from 'dbus-next';
import { Signal } from '../../signal';
import type { MenuItem, ShellLog, ShellTray, TrayOptions } from '../../types';
import type { Bus } from '../bus';
import type { Extension } from '../extension';
import { type Picture, StatusItem } from './statusItem';
import { TrayMenu } from './trayMenu';
import { pngsIn } from './trayPictures';
import type { TrayWatcher } from './trayWatcher';

const itemPath = '/StatusNotifierItem';
const menuPath = '/MenuBar';

interface TrayNeeds {
  /** The client's name. */
  name: string;
  busName: string;
  sessionBus: Bus;
  watcher: TrayWatcher;
  extension: Extension;
  log: ShellLog;
}

/** An icon in the tray. The desktop reads it over the bus, draws it with its menu, and tells of clicks. */
export class Tray implements ShellTray {
  readonly clicked = new Signal();
  readonly doubleClicked = new Signal();
  readonly rightClicked = new Signal();
  private readonly item: StatusItem;
  private readonly menu = new TrayMenu();
  private bus: MessageBus | null = null;
  private isDestroyed = false;

  constructor(
    { icon, tooltip, menu }: TrayOptions,
    private readonly needs: TrayNeeds,
  ) {
    this.item = new StatusItem(needs.name, menuPath, {
      click: () => this.clicked.emit(),
      rightClick: () => this.rightClicked.emit(),
    });
    this.setTooltip(tooltip);
    this.setMenu(menu);
    void this.appear(icon).catch(error => needs.log.warn('[Tray] the icon is missing:', error));
  }

  setIcon(file: string): void {
    void this.drawIcon(file);
  }

  setTooltip(tooltip: string): void {
    this.item.setTooltip(tooltip);
  }

  setMenu(menu: MenuItem[]): void {
    this.menu.setItems(menu);
  }

  /** The desktop opens the menu itself. */
  popUpMenu(): void {}

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    const { watcher, busName } = this.needs;
    watcher.remove(busName);
    if (!this.bus) return;
    this.bus.unexport(itemPath, this.item);
    this.bus.unexport(menuPath, this.menu);
    this.bus.releaseName(busName).catch(() => {}); // the bus is gone, and the icon with it
  }

  private async appear(icon: string): Promise<void> {
    const { sessionBus, busName, watcher } = this.needs;
    const bus = await sessionBus.connection();
    if (!bus) return;
    // Some desktops read the picture once, as soon as they hear of the icon.
    await this.drawIcon(icon);
    if (this.isDestroyed) return;
    this.bus = bus;
    bus.export(itemPath, this.item);
    bus.export(menuPath, this.menu);
    await bus.requestName(busName);
    await watcher.add(busName);
  }

  private async drawIcon(file: string): Promise<void> {
    const { extension, log } = this.needs;
    try {
      const pictures = (await pngsIn(file)).map(async (png): Promise<Picture> => {
        const { width, height, pixels } = await extension.call<{
          width: number;
          height: number;
          pixels: string;
        }>('readPicture', png.toString('base64'));
        return [width, height, Buffer.from(pixels, 'base64')];
      });
      this.item.setIcon(await Promise.all(pictures));
    } catch (error) {
      log.warn(`[Tray] the picture ${file} can't be used:`, error);
    }
  }
}
