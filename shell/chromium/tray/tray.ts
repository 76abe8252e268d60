import type { MessageBus } from 'dbus-next';
import { Signal } from '../../signal';
import type { MenuItem, ShellLog, ShellTray, TrayOptions } from '../../types';
import type { Bus } from '../bus';
import type { Extension } from '../extension';
import type { Picture, StatusItem } from './statusItem';
import type { TrayMenu } from './trayMenu';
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
  /** What the desktop reads. */
  private readonly shown: Promise<{ item: StatusItem; menu: TrayMenu }>;
  private bus: MessageBus | null = null;
  private isDestroyed = false;

  constructor(
    { icon, tooltip, menu }: TrayOptions,
    private readonly needs: TrayNeeds,
  ) {
    this.shown = this.prepare();
    this.setTooltip(tooltip);
    this.setMenu(menu);
    void this.appear(icon).catch(error => needs.log.warn('[Tray] the icon is missing:', error));
  }

  setIcon(file: string): void {
    void this.drawIcon(file);
  }

  setTooltip(tooltip: string): void {
    void this.shown.then(({ item }) => item.setTooltip(tooltip));
  }

  setMenu(menu: MenuItem[]): void {
    void this.shown.then(shown => shown.menu.setItems(menu));
  }

  /** The desktop opens the menu itself. */
  popUpMenu(): void {}

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    const { watcher, busName } = this.needs;
    watcher.remove(busName);
    const { bus } = this;
    if (!bus) return;
    void this.shown.then(({ item, menu }) => {
      bus.unexport(itemPath, item);
      bus.unexport(menuPath, menu);
    });
    bus.releaseName(busName).catch(() => {}); // the bus is gone, and the icon with it
  }

  /** Loaded late: the package for the bus takes longer than the start of the browser can spare. */
  private async prepare(): Promise<{ item: StatusItem; menu: TrayMenu }> {
    const [{ StatusItem }, { TrayMenu }] = await Promise.all([import('./statusItem'), import('./trayMenu')]);
    const item = new StatusItem(this.needs.name, menuPath, {
      click: () => this.clicked.emit(),
      rightClick: () => this.rightClicked.emit(),
    });
    return { item, menu: new TrayMenu() };
  }

  private async appear(icon: string): Promise<void> {
    const { sessionBus, busName, watcher } = this.needs;
    const bus = await sessionBus.connection();
    if (!bus) return;
    // Some desktops read the picture once, as soon as they hear of the icon.
    await this.drawIcon(icon);
    const { item, menu } = await this.shown;
    if (this.isDestroyed) return;
    this.bus = bus;
    bus.export(itemPath, item);
    bus.export(menuPath, menu);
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
      const drawn = await Promise.all(pictures);
      (await this.shown).item.setIcon(drawn);
    } catch (error) {
      log.warn(`[Tray] the picture ${file} can't be used:`, error);
    }
  }
}
