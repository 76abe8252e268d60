import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { CloudClient } from '../cloud/client/CloudClient';
import type { StoredReport } from '../cloud/collectors/ReportTable';
import { Client, until } from './client';
import { patience } from './patience';
import { Program } from './program';
import { busArguments } from './testBus';

export const dist = fileURLToPath(new URL('../dist/', import.meta.url));

interface MachineOptions {
  /** A display with a window manager, for what needs real windows; without one the clients run headless. */
  display?: boolean;
  /** A message bus of the desktop's session. */
  bus?: boolean;
  /** That of another machine, for people who work together. */
  cloud?: Program;
  /** For a cloud that goes and comes back: `lastingPort`. */
  port?: number;
}

/** The surroundings of a journey: a user's own folders, a local cloud, and a desktop when it is needed. */
export class Machine {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'harbel-journey-'));
  readonly userData = path.join(this.folder, 'HarbelDesktop');
  readonly env: NodeJS.ProcessEnv;
  private readonly openedFile = path.join(this.folder, 'opened');
  private readonly programs: Program[] = [];
  private readonly cloudClients: CloudClient[] = [];
  cloud!: Program;

  private constructor(port: number) {
    const { DISPLAY, WAYLAND_DISPLAY, DBUS_SESSION_BUS_ADDRESS, ...env } = process.env;
    this.env = { ...env, NODE_ENV: 'production', VD_CLOUD_PORT: String(port) };
    for (const name of ['HOME', 'XDG_CONFIG_HOME', 'XDG_DATA_HOME', 'XDG_RUNTIME_DIR', 'VD_CLOUD_DATA']) {
      this.env[name] = path.join(this.folder, name.toLowerCase());
      mkdirSync(this.env[name], { mode: 0o700 });
    }
    // What the client opens in the system browser is written down and not opened.
    const programs = path.join(this.folder, 'bin');
    mkdirSync(programs);
    writeFileSync(path.join(programs, 'xdg-open'), `#!/bin/sh\necho "$@" >> '${this.openedFile}'\n`, {
      mode: 0o755,
    });
    this.env.PATH = `${programs}${path.delimiter}${env.PATH}`;
    this.env.XDG_DATA_DIRS = this.withoutPrograms('/usr/share');
  }

  static async start({
    display = false,
    bus = false,
    cloud,
    port = 0,
  }: MachineOptions = {}): Promise<Machine> {
    const machine = new Machine(port);
    try {
      machine.cloud = cloud ?? machine.run(process.execPath, [path.join(dist, 'cloud/index.js')]);
      const [, port] = await machine.cloud.prints(/cloud ready http:\S+:(\d+)/);
      machine.env.VD_CLOUD_PORT = port;
      if (display) await machine.startDisplay();
      if (bus) await machine.startBus();
      return machine;
    } catch (error) {
      await machine.stop();
      throw error;
    }
  }

  /** For what somebody does in the cloud without the client. It ends with these surroundings. */
  cloudClient(): CloudClient {
    const client = new CloudClient(Number(this.env.VD_CLOUD_PORT));
    this.cloudClients.push(client);
    return client;
  }

  /** Runs a program in these surroundings; it ends with them at the latest. */
  run(command: string, args: string[], env: NodeJS.ProcessEnv = {}): Program {
    const program = new Program(command, args, { ...this.env, ...env });
    this.programs.push(program);
    return program;
  }

  /** The client as the start script runs it. */
  async startClient({ args = [] as string[], env = {} as NodeJS.ProcessEnv } = {}): Promise<Client> {
    // The last run's port must not be taken for this one's.
    rmSync(path.join(this.userData, 'browser/DevToolsActivePort'), { force: true });
    return Client.connect(this.runClient(args, env), this.userData);
  }

  runClient(args: string[] = [], env: NodeJS.ProcessEnv = {}): Program {
    return this.run(process.execPath, [path.join(dist, 'main/index.js'), ...this.clientArgs, ...args], env);
  }

  get clientArgs(): string[] {
    const headless = this.env.DISPLAY ? [] : ['--headless'];
    return [`--user-data-dir=${this.userData}`, '--remote-debugging-port=0', ...headless];
  }

  /** All points of the display. */
  screenshot(): Buffer {
    return readFileSync(path.join(this.folder, 'Xvfb_screen0'));
  }

  /** Moves the mouse, presses keys and steers windows of the display. */
  xdotool(...args: string[]): string {
    // A change that it waits for may never come.
    const timeout = patience;
    return execFileSync('xdotool', args, { env: this.env, encoding: 'utf8', stdio: 'pipe', timeout }).trim();
  }

  /** The windows on the screen with such a name, or of such a program. */
  windows(by: 'name' | 'class', pattern: string): string[] {
    for (let tries = 1; ; tries++) {
      try {
        return this.xdotool('search', '--onlyvisible', `--${by}`, pattern).split('\n');
      } catch (error) {
        const { stderr } = error as { stderr: string };
        // It fails when nothing is found, and when any window goes while it searches.
        if (!stderr) return [];
        if (!stderr.includes('X Error') || tries === 50) throw error;
      }
    }
  }

  /** Brings one of them to the front. */
  async activate(window: string): Promise<void> {
    await until(() => {
      this.xdotool('windowactivate', window);
      return this.xdotool('getactivewindow') === window;
    });
  }

  /** What was handed to the system browser, in order. */
  opened(): string[] {
    return existsSync(this.openedFile) ? readFileSync(this.openedFile, 'utf8').trimEnd().split('\n') : [];
  }

  /** Where the files and folders in the trash have come from; there they have other names. */
  trashed(): string[] {
    const notes = path.join(this.env.XDG_DATA_HOME!, 'Trash/info');
    if (!existsSync(notes)) return [];
    const originOf = (note: string) => /^Path=(.*)$/m.exec(readFileSync(path.join(notes, note), 'utf8'))![1]!;
    return readdirSync(notes)
      .map(note => decodeURIComponent(originOf(note)))
      .sort();
  }

  /** The processes that work on the client's data, the browser's among them. */
  clientProcesses(): number[] {
    return readdirSync('/proc').flatMap(name => {
      const commandLine = `/proc/${name}/cmdline`;
      try {
        return /^\d+$/.test(name) && readFileSync(commandLine, 'utf8').includes(this.userData)
          ? [Number(name)]
          : [];
      } catch {
        return []; // It has just ended.
      }
    });
  }

  /** Ends host and browser at once, as a power cut does. */
  async killClient(): Promise<void> {
    for (let left = this.clientProcesses(); left.length; left = this.clientProcesses()) {
      for (const pid of left) kill(pid);
      await wait(10);
    }
  }

  /** Ends the client, whatever state it is in, and removes its data. */
  async forgetClient(): Promise<void> {
    await this.killClient();
    rmSync(this.userData, { recursive: true, force: true, maxRetries: 10 });
  }

  /** Fails when a client has told what it should not have. */
  async stop(): Promise<void> {
    await this.forgetClient();
    const wrong = await this.wrongReports();
    for (const client of this.cloudClients) client.close();
    await Promise.all(this.programs.map(program => program.kill().catch(() => {})));
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 10 });
    if (wrong.length) throw new Error(`These reports are not as they should be:\n${wrong.join('\n')}`);
  }

  /** Nothing is known of a cloud that has ended. */
  private async wrongReports(): Promise<string[]> {
    if (!Number(this.env.VD_CLOUD_PORT)) return [];
    const reports = await this.cloudClient()
      .control('GET', 'reports')
      .catch(() => []);
    return (reports as StoredReport[])
      .filter(({ faults }) => faults.length)
      .map(({ name, faults, fields }) => `${name}: ${faults} ${JSON.stringify(fields)}`);
  }

  /** What the programs need, but no list of them: which one opens a file must not depend on what is installed. */
  private withoutPrograms(installed: string): string {
    const folder = path.join(this.folder, 'share');
    mkdirSync(folder);
    for (const name of readdirSync(installed))
      if (name !== 'applications') symlinkSync(path.join(installed, name), path.join(folder, name));
    return folder;
  }

  private async startDisplay(): Promise<void> {
    const screen = ['-screen', '0', '1920x1080x24', '-fbdir', this.folder, '-nolisten', 'tcp'];
    const [, number] = await this.run('Xvfb', ['-displayfd', '1', ...screen]).prints(/^(\d+)$/m);
    this.env.DISPLAY = `:${number}`;
    await this.run('openbox', ['--startup', 'echo manages windows']).prints(/manages windows/);
  }

  private async startBus(): Promise<void> {
    const bus = this.run('dbus-daemon', busArguments);
    [this.env.DBUS_SESSION_BUS_ADDRESS] = await bus.prints(/^unix:\S+$/m);
  }
}

function kill(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has just ended.
  }
}

export const isInstalled = (program: string) =>
  (process.env.PATH ?? '').split(path.delimiter).some(folder => existsSync(path.join(folder, program)));
