import { execFile, execFileSync } from 'node:child_process';
import { promisify } from 'node:util';
import type { HostEventName } from '../../../common/telemetry/hostEvents';
import type { MessageOptions, Shell } from '../../../shell/types';
import type { Monitor } from '../../monitor/Monitor';

/** What the search for an earlier client needs of its machine. */
export interface LegacyMachine {
  platform: NodeJS.Platform;
  userData: string;
  /** The system's folder for the data of applications. */
  appData: string;
  /** Where this client lies. */
  application: string;
  version: string;
  /** Answers what a command prints; fails when the command does. */
  run(command: string, args: string[]): string;
  /** Ends when the program does, and fails with it. */
  start(program: string, args: string[]): Promise<unknown>;
  /** Ends a process, or only asks whether it is there; fails when it isn't. */
  signal(pid: number, signal: NodeJS.Signals | 0): void;
  sleep(ms: number): void;
  /** Asks the person, and answers the pressed button. */
  ask(question: MessageOptions): Promise<number>;
  /** Whether people may be asked at all; somebody else decides that from afar. */
  isPromptOn(): Promise<boolean>;
  report(event: HostEventName, fields?: Record<string, string>): void;
}

export function legacyMachine(needs: {
  shell: Pick<Shell, 'app' | 'dialogs' | 'session'>;
  monitor: Monitor;
  config: { legacyPromptAddress: string };
}): LegacyMachine {
  const { app, dialogs, session } = needs.shell;
  return {
    platform: process.platform,
    userData: app.folder('userData'),
    appData: app.folder('appData'),
    application: import.meta.dirname,
    version: app.version,
    run: (command, args) =>
      execFileSync(command, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }),
    start: promisify(execFile),
    signal: (pid, signal) => void process.kill(pid, signal),
    sleep: ms => void Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms),
    ask: question => dialogs.message(question),
    async isPromptOn() {
      const url = needs.config.legacyPromptAddress;
      const { body } = await session.request({ url, method: 'GET', headers: {}, cookie: '' });
      return Object(JSON.parse(new TextDecoder().decode(body))).enabled === true;
    },
    report: (event, fields) =>
      needs.monitor.reportMonitorEvent(event, { platform: process.platform, ...fields }),
  };
}
