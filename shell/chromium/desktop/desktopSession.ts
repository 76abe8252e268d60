import { Signal } from '../../signal';
import type { ShellLog } from '../../types';
import type { Bus } from '../bus';
import { within } from '../limit';

/** Those of XFCE and GNOME speak alike, and only their names differ. */
const managers = [
  {
    destination: 'org.xfce.SessionManager',
    path: '/org/xfce/SessionManager',
    interface: 'org.xfce.Session.Manager',
    client: 'org.xfce.Session.Client',
  },
  {
    destination: 'org.gnome.SessionManager',
    path: '/org/gnome/SessionManager',
    interface: 'org.gnome.SessionManager',
    client: 'org.gnome.SessionManager.ClientPrivate',
  },
];

const answerLimitMs = 500;

/** Hears that somebody logs out. The desktop then waits for a few seconds until the client has saved. */
export class DesktopSession {
  readonly ending = new Signal();
  /** True from then on. */
  isEnding = false;
  private answer = async () => {};

  constructor(private readonly needs: { id: string; sessionBus: Bus; log: ShellLog }) {}

  async join(): Promise<void> {
    for (const manager of managers) if (await this.register(manager)) return;
    this.needs.log.info('[Session] this desktop does not tell of its end');
  }

  /** Lets the session end. */
  async leave(): Promise<void> {
    if (this.isEnding) await within(this.answer(), answerLimitMs, 'The session').catch(() => {});
  }

  private async register({ client, ...manager }: (typeof managers)[number]): Promise<boolean> {
    const { id, sessionBus } = this.needs;
    const { destination } = manager;
    const registered = { ...manager, member: 'RegisterClient', signature: 'ss', body: [id, ''] };
    const path = await sessionBus.call(registered).then(
      ([path]) => path as string,
      () => undefined,
    );
    if (!path) return false;
    const self = { path, interface: client };
    this.answer = async () => {
      const member = 'EndSessionResponse';
      await sessionBus.call({ destination, ...self, member, signature: 'bs', body: [true, ''] });
    };
    const hear = (member: string, listener: () => void) =>
      sessionBus.listen({ sender: destination, ...self, member }, listener);
    // Whoever logs out has decided so.
    await hear('QueryEndSession', () => void this.answer().catch(() => {}));
    await hear('EndSession', () => {
      this.isEnding = true;
      this.ending.emit();
    });
    return true;
  }
}
