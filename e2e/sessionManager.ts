import { Message, type MessageBus, sessionBus } from 'dbus-next';
import { BusInterface } from '../shell/chromium/tray/busInterface';
import { until } from './client';

const clientPath = '/org/xfce/SessionClients/1';

class Manager extends BusInterface {
  RegisterClient(): string {
    return clientPath;
  }
}
Manager.configureMembers({ methods: { RegisterClient: { inSignature: 'ss', outSignature: 'o' } } });

/** What the desktop asks of a client, and its answers. */
class SessionClient extends BusInterface {
  answers = 0;

  EndSessionResponse(isOk: boolean): void {
    if (isOk) this.answers++;
  }

  QueryEndSession(): number {
    return 0;
  }

  EndSession(): number {
    return 0;
  }
}
SessionClient.configureMembers({
  methods: { EndSessionResponse: { inSignature: 'bs' } },
  signals: { QueryEndSession: { signature: 'u' }, EndSession: { signature: 'u' } },
});

/**
 * The part of a desktop that ends its session. As XFCE, it takes a client for gone as soon as its connection gives up a
 * name, whichever that is.
 */
export class SessionManager {
  private readonly manager = new Manager('org.xfce.Session.Manager');
  private readonly client = new SessionClient('org.xfce.Session.Client');
  /** The connection of the client, while it isn't gone. */
  private connection?: string;

  private constructor(private readonly bus: MessageBus) {
    bus.on('message', ({ member, sender, body: [, before, owner] }) => {
      if (member === 'RegisterClient') this.connection = sender;
      if (member === 'NameOwnerChanged' && before === this.connection && !owner) this.connection = undefined;
    });
  }

  static async start(busAddress: string): Promise<SessionManager> {
    const bus = sessionBus({ busAddress });
    const started = new SessionManager(bus);
    const buses = 'org.freedesktop.DBus';
    const question = { destination: buses, path: '/org/freedesktop/DBus', interface: buses };
    const changes = [`type='signal',sender='${buses}',member='NameOwnerChanged'`];
    await bus.call(new Message({ ...question, member: 'AddMatch', signature: 's', body: changes }));
    bus.export('/org/xfce/SessionManager', started.manager);
    bus.export(clientPath, started.client);
    await bus.requestName('org.xfce.SessionManager');
    return started;
  }

  /** Returns when the client lets the session end. */
  async logOut(): Promise<void> {
    const { client } = this;
    client.answers = 0;
    client.QueryEndSession();
    await until(() => client.answers === 1);
    client.EndSession();
    await until(() => client.answers === 2 || !this.connection);
    if (client.answers < 2) throw new Error('The session ends without waiting for the client');
  }

  stop(): void {
    this.bus.disconnect();
  }
}
