import type { Message, MessageBus } from 'dbus-next';
import type { Stop } from '../signal';
import type { ShellLog } from '../types';

export interface BusCall {
  destination: string;
  path: string;
  interface: string;
  member: string;
  signature?: string;
  body?: unknown[];
}

export interface BusSignal {
  sender: string;
  path: string;
  interface: string;
  member: string;
}

/**
 * One of the desktop's message buses, connected at its first use. Where there is none, that is logged once and
 * `connection` answers null from then on.
 */
export class Bus {
  private connecting: Promise<MessageBus | null> | undefined;

  constructor(
    private readonly needs: { name: string; open(): MessageBus | Promise<MessageBus>; log: ShellLog },
  ) {}

  connection(): Promise<MessageBus | null> {
    return (this.connecting ??= this.connect());
  }

  /** The answer's values. Fails when nobody answers, or without a bus. */
  async call(call: BusCall): Promise<unknown[]> {
    const bus = await this.connection();
    if (!bus) throw new Error(`There is no ${this.needs.name} bus`);
    const { Message } = await import('dbus-next');
    return (await bus.call(new Message(call)))?.body ?? [];
  }

  /** Hears a signal for as long as the bus lives. */
  async listen(signal: BusSignal, listener: (...values: unknown[]) => void): Promise<Stop> {
    const bus = await this.connection();
    if (!bus) return () => {};
    const { MessageType } = await import('dbus-next');
    const take = (message: Message) => {
      if (message.type !== MessageType.SIGNAL || message.path !== signal.path) return;
      if (message.interface === signal.interface && message.member === signal.member)
        listener(...message.body);
    };
    bus.on('message', take);
    const rule = Object.entries({ type: 'signal', ...signal }).map(([key, value]) => `${key}='${value}'`);
    const matching = (member: string) =>
      this.call({
        destination: 'org.freedesktop.DBus',
        path: '/org/freedesktop/DBus',
        interface: 'org.freedesktop.DBus',
        member,
        signature: 's',
        body: [rule.join(',')],
      });
    await matching('AddMatch');
    return () => {
      bus.off('message', take);
      void matching('RemoveMatch').catch(() => {});
    };
  }

  async close(): Promise<void> {
    (await this.connecting)?.disconnect();
  }

  private async connect(): Promise<MessageBus | null> {
    const { name, open, log } = this.needs;
    const bus = await open();
    return new Promise(resolve => {
      bus.once('connect', () => resolve(bus));
      // Also heard later: a bus that goes away must not take the client along.
      bus.on(
        'error' as 'connect',
        ((error: Error) => {
          log.warn(`[Bus] the ${name} bus can't be used:`, error.message);
          resolve(null);
        }) as () => void,
      );
    });
  }
}
