import { spawn } from 'node:child_process';
import { Signal, type Stop } from '../../signal';
import type { Point, Rectangle, ShellLog, ShellSystem } from '../../types';
import type { Bus } from '../bus';
import type { Extension } from '../extension';
import { systemProxy } from '../network/systemProxy';

export class DesktopSystem implements ShellSystem {
  readonly suspending = new Signal();
  readonly resumed = new Signal();
  online = true;
  readonly proxyFor = systemProxy;

  constructor(
    private readonly needs: {
      /** The client, as the desktop names whoever blocks the suspension. */
      name: string;
      extension: Extension;
      systemBus: Bus;
      pointer(): Promise<Point>;
      log: ShellLog;
    },
  ) {
    const { extension, systemBus, log } = needs;
    extension.told.on((name, value) => {
      if (name === 'online') this.online = value as boolean;
    });
    const look = () =>
      void extension
        .evaluate<boolean>('navigator.onLine')
        .then(online => {
          this.online = online;
        })
        .catch(() => {}); // without a browser there is nothing to be online for
    look();
    // What changes until the extension works again, it doesn't tell.
    extension.lost.on(look);
    const sleep = {
      sender: 'org.freedesktop.login1',
      path: '/org/freedesktop/login1',
      interface: 'org.freedesktop.login1.Manager',
      member: 'PrepareForSleep',
    };
    systemBus
      .listen(sleep, starts => (starts ? this.suspending : this.resumed).emit())
      .catch(error => log.warn('[System] suspending goes unnoticed:', error));
  }

  blockSuspension(reason: string): Stop {
    const { name, log } = this.needs;
    // The lock lives as long as this small process, which ends with its input: also when the client is killed.
    const blocker = spawn(
      'systemd-inhibit',
      ['--what=sleep', '--mode=block', `--who=${name}`, `--why=${reason}`, 'cat'],
      { stdio: ['pipe', 'ignore', 'ignore'] },
    );
    blocker.on('error', error => log.warn("[System] suspending can't be blocked:", error.message));
    blocker.on('exit', code => code && log.warn("[System] suspending can't be blocked: exit code", code));
    blocker.stdin.on('error', () => {}); // it ended before its input did
    return () => blocker.stdin.end();
  }

  async workArea(): Promise<Rectangle> {
    const displays = await this.needs.extension.evaluate<
      { isPrimary: boolean; workArea: { left: number; top: number; width: number; height: number } }[]
    >('chrome.system.display.getInfo()');
    const {
      left: x,
      top: y,
      width,
      height,
    } = (displays.find(({ isPrimary }) => isPrimary) ?? displays[0]!).workArea;
    return { x, y, width, height };
  }

  pointer(): Promise<Point> {
    return this.needs.pointer();
  }
}
