import type { Stop } from '../../signal';
import type { ShellLog } from '../../types';
import type { Bus } from '../bus';

const name = 'org.kde.StatusNotifierWatcher';
const buses = 'org.freedesktop.DBus';

/** The desktop's list of tray icons. One that starts late, or anew, hears of the icons then. */
export class TrayWatcher {
  private readonly items = new Set<string>();
  private watching: Promise<Stop> | undefined;
  private isMissed = false;

  constructor(private readonly needs: { sessionBus: Bus; log: ShellLog }) {}

  /** @param item The bus name under which the icon can be read. */
  async add(item: string): Promise<void> {
    this.items.add(item);
    await (this.watching ??= this.needs.sessionBus.listen(
      { sender: buses, path: '/org/freedesktop/DBus', interface: buses, member: 'NameOwnerChanged' },
      (changed, _before, owner) => {
        if (changed === name && owner) for (const item of this.items) void this.tell(item);
      },
    ));
    await this.tell(item);
  }

  remove(item: string): void {
    this.items.delete(item);
  }

  async isThere(): Promise<boolean> {
    const question = { destination: buses, path: '/org/freedesktop/DBus', interface: buses };
    const [isOwned] = await this.needs.sessionBus
      .call({ ...question, member: 'NameHasOwner', signature: 's', body: [name] })
      .catch(() => [false]); // there is no bus
    return Boolean(isOwned);
  }

  private async tell(item: string): Promise<void> {
    try {
      await this.needs.sessionBus.call({
        destination: name,
        path: '/StatusNotifierWatcher',
        interface: name,
        member: 'RegisterStatusNotifierItem',
        signature: 's',
        body: [item],
      });
    } catch (error) {
      if (!this.isMissed)
        this.needs.log.warn('[Tray] this desktop shows no tray icons:', (error as Error).message);
      this.isMissed = true;
    }
  }
}
