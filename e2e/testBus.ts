import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';

export const hasBusDaemon = !spawnSync('dbus-daemon', ['--version']).error;

export const busArguments = [
  `--config-file=${path.join(import.meta.dirname, 'sessionBus.conf')}`,
  '--nofork',
  '--print-address=1',
];

/** A message bus of its own, so that tests neither need nor disturb the desktop's. */
export class TestBus {
  private constructor(
    readonly address: string,
    private readonly daemon: ChildProcess,
  ) {}

  static async start(): Promise<TestBus> {
    const daemon = spawn('dbus-daemon', busArguments, { stdio: ['ignore', 'pipe', 'ignore'] });
    const [address] = (await once(daemon.stdout, 'data')) as [Buffer];
    return new TestBus(address.toString().trim(), daemon);
  }

  stop(): void {
    this.daemon.kill();
  }
}
