import { Message, type MessageBus, sessionBus, Variant } from 'dbus-next';
import { BusInterface } from '../shell/chromium/tray/busInterface';
import { until } from './client';

type Layout = [id: number, properties: Record<string, Variant>, children: Variant<Layout>[]];

export interface TrayEntry {
  id: number;
  label: string;
  enabled: boolean;
}

class Watcher extends BusInterface {
  readonly items: TrayItem[] = [];

  constructor(private readonly bus: MessageBus) {
    super('org.kde.StatusNotifierWatcher');
  }

  RegisterStatusNotifierItem(name: string): void {
    this.items.push(new TrayItem(this.bus, name));
  }
}

Watcher.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: 's' } } });

/** A desktop's tray without a picture: it lists the icons that programs offer, and clicks on them. */
export class TrayHost {
  private constructor(
    private readonly bus: MessageBus,
    private readonly watcher: Watcher,
  ) {}

  static async start(busAddress: string): Promise<TrayHost> {
    const bus = sessionBus({ busAddress });
    const watcher = new Watcher(bus);
    bus.export('/StatusNotifierWatcher', watcher);
    await bus.requestName('org.kde.StatusNotifierWatcher');
    return new TrayHost(bus, watcher);
  }

  /** The icons whose programs still offer them. */
  async items(): Promise<TrayItem[]> {
    const alive = await Promise.all(this.watcher.items.map(item => item.isAlive()));
    return this.watcher.items.filter((_, index) => alive[index]);
  }

  /** From the menu of the only program. While a new icon takes the place of its old one there are none or two. */
  async choose(label: string): Promise<void> {
    const item = await until(async () => {
      const items = await this.items();
      return items.length === 1 ? items[0] : undefined;
    });
    await item.clickEntry(label);
  }

  stop(): void {
    this.bus.disconnect();
  }
}

class TrayItem {
  constructor(
    private readonly bus: MessageBus,
    private readonly name: string,
  ) {}

  async isAlive(): Promise<boolean> {
    const bus = 'org.freedesktop.DBus';
    const [isOwned] = await this.call(bus, '/org/freedesktop/DBus', bus, 'NameHasOwner', 's', [this.name]);
    return isOwned as boolean;
  }

  async property<Value>(property: string): Promise<Value> {
    const [value] = await this.call(
      this.name,
      '/StatusNotifierItem',
      'org.freedesktop.DBus.Properties',
      'Get',
      'ss',
      ['org.kde.StatusNotifierItem', property],
    );
    return (value as Variant<Value>).value;
  }

  async click(): Promise<void> {
    const [path, type] = ['/StatusNotifierItem', 'org.kde.StatusNotifierItem'];
    await this.call(this.name, path, type, 'Activate', 'ii', [0, 0]);
  }

  /** Separators are left out. */
  async entries(): Promise<TrayEntry[]> {
    const [, root] = (await this.menu('GetLayout', 'iias', [0, -1, []])) as [number, Layout];
    return root[2].flatMap(({ value: [id, { label, enabled }] }) =>
      label
        ? [{ id, label: (label.value as string).replaceAll('__', '_'), enabled: enabled?.value !== false }]
        : [],
    );
  }

  async clickEntry(label: string): Promise<void> {
    const entry = (await this.entries()).find(entry => entry.label === label);
    if (!entry) throw new Error(`The tray's menu has no "${label}"`);
    await this.menu('Event', 'isvu', [entry.id, 'clicked', new Variant('s', ''), 0]);
  }

  private async menu(member: string, signature: string, body: unknown[]): Promise<unknown[]> {
    return this.call(
      this.name,
      await this.property<string>('Menu'),
      'com.canonical.dbusmenu',
      member,
      signature,
      body,
    );
  }

  private async call(
    destination: string,
    path: string,
    type: string,
    member: string,
    signature: string,
    body: unknown[],
  ): Promise<unknown[]> {
    const message = new Message({ destination, path, interface: type, member, signature, body });
    return (await this.bus.call(message))?.body ?? [];
  }
}
