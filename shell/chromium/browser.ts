import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants, readFileSync, readlinkSync } from 'node:fs';
import { connect } from 'node:net';
import path from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as sleep } from 'node:timers/promises';
import { Signal } from '../signal';
import { openProfile } from './profile';
import { Protocol } from './protocol';

export interface BrowserOptions {
  /** Chromium's own data. */
  profile: string;
  /** Where it leaves dumps of its dead processes. Else they lie among those of the person's own browser. */
  crashFolder: string;
  headless: boolean;
  debuggingPort?: number;
  /** Switches of the application, by name. */
  switches: ReadonlyMap<string, string[]>;
}

/** The installed browser, or null where there is none. */
export function findChromium(): string | null {
  const { VD_CHROMIUM, PATH = '' } = process.env;
  if (VD_CHROMIUM) return VD_CHROMIUM;
  for (const name of ['chromium', 'chromium-browser', 'google-chrome'])
    for (const folder of PATH.split(path.delimiter))
      if (folder && isProgram(path.join(folder, name))) return path.join(folder, name);
  return null;
}

function isProgram(file: string): boolean {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** The one browser process that draws all windows. */
export class Browser {
  /** With the exit code or the signal's name. */
  readonly ended = new Signal<[how: string | number | null]>();
  private constructor(
    private readonly program: string,
    private readonly options: BrowserOptions,
    private readonly child: ChildProcess,
    readonly protocol: Protocol,
    readonly processId: number,
  ) {
    child.on('exit', (code, signal) => this.ended.emit(signal ?? code));
  }

  static async start(program: string, wanted: BrowserOptions): Promise<Browser> {
    await endOfLastBrowser(wanted.profile);
    const options = { ...wanted, profile: openProfile(wanted.profile) };
    // In a process group of its own: Ctrl+C is for the host, which lets the pages save first.
    const child = spawn('sh', ['-c', prepareAndRun, program, ...startSwitches(options)], {
      detached: true,
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      env: { ...process.env, BREAKPAD_DUMP_LOCATION: options.crashFolder },
    });
    const failed = new Promise<never>((_, reject) => child.once('error', reject));
    const protocol = new Protocol(child.stdio[3] as Writable, child.stdio[4] as Readable);
    // The program may be a script that starts the browser in another process.
    const { processInfo } = await Promise.race([
      protocol.browser.send<{ processInfo: { type: string; id: number }[] }>('SystemInfo.getProcessInfo'),
      failed,
    ]).catch(cause => {
      throw new Error(`${program} doesn't run; call it in a terminal to see why.`, { cause });
    });
    const processId = processInfo.find(({ type }) => type === 'browser')!.id;
    return new Browser(program, options, child, protocol, processId);
  }

  /**
   * Opens a window without browser bars. Only a second launch makes one; its message to the running browser is sent
   * from here when that works, which saves the half second that a process takes to start.
   */
  openAppWindow(url: string): void {
    // Without the second switch the new window warns of those of the first launch.
    const args = [`--user-data-dir=${this.options.profile}`, '--test-type', `--app=${url}`];
    const launch = () =>
      spawn(this.program, [...args, ...sandboxSwitch()], { detached: true, stdio: 'ignore' })
        .on('error', () => {})
        .unref();
    let answer = '';
    try {
      const socket = connect(readlinkSync(path.join(this.options.profile, 'SingletonSocket')));
      socket.on('data', data => (answer += data));
      socket.on('error', () => {});
      // However long a busy browser takes: it reads this in the end, and would open a second window for a launch.
      socket.on('close', () => answer.startsWith('ACK') || launch());
      socket.end(['START', process.cwd(), this.program, ...args].join('\0'));
    } catch {
      launch();
    }
  }

  /** Ends the browser and everything it started. */
  async stop(): Promise<void> {
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    const ended = new Promise<void>(resolve => this.child.once('exit', () => resolve()));
    void this.protocol.browser.send('Browser.close').catch(() => {});
    const limit = setTimeout(() => this.kill(), 2000);
    await ended;
    clearTimeout(limit);
  }

  kill(): void {
    try {
      process.kill(-this.child.pid!, 'SIGKILL');
    } catch {
      // It has ended by itself.
    }
  }
}

/**
 * A shell asks the system while the host goes on starting.
 *
 * In a locale without UTF-8 the browser ends as soon as a file with a Chinese name is dropped on it. What the variables
 * name may not be installed, and only the system can tell.
 *
 * To screen readers the browser speaks only where a variable says so, which many desktops don't set. A reader may be
 * started later than the client: so it is set wherever there can be one. Until one asks, the browser does nothing for it.
 */
const prepareAndRun = `
  [ "$(locale charmap)" = UTF-8 ] || export LC_ALL=C.UTF-8
  [ "$DBUS_SESSION_BUS_ADDRESS" ] && dbus-send --print-reply --reply-timeout=500 --dest=org.a11y.Bus /org/a11y/bus \\
    org.freedesktop.DBus.Properties.GetAll string:org.a11y.Status >/dev/null 2>&1 && export ACCESSIBILITY_ENABLED=1
  exec "$0" "$@"`;

/** The browser refuses to start as root with its sandbox. */
function sandboxSwitch(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox'] : [];
}

/** Nobody listens there, and no request leaves the machine. */
const nowhere = 'http://127.0.0.1:1/';

function startSwitches({ profile, headless, debuggingPort, switches }: BrowserOptions): string[] {
  const all = new Map<string, string[]>([
    ['no-startup-window', []],
    ['remote-debugging-pipe', []],
    ['user-data-dir', [profile]],
    // Else that of a profile below ~/.config lies below ~/.cache, where nobody knows that it is the client's own.
    ['disk-cache-dir', [profile]],
    ['allow-file-access-from-files', []],
    ['no-first-run', []],
    ['no-default-browser-check', []],
    ['hide-crash-restore-bubble', []],
    // About damaged files of its profile, which it replaces by itself.
    ['noerrdialogs', []],
    ['disable-background-networking', []],
    ['disable-component-update', []],
    ['disable-sync', []],
    // Transfers go on at full speed while nobody sees their window.
    ['disable-background-timer-throttling', []],
    ['disable-renderer-backgrounding', []],
    ['disable-backgrounding-occluded-windows', []],
    ['test-type', []],
    // Else no page is shown until somebody has unlocked the desktop's keyring. `openProfile` sees to the cookies.
    ['password-store', ['basic']],
    ['enable-unsafe-extension-debugging', []],
    [
      'disable-features',
      [
        'Translate',
        'NetworkTimeServiceQuerying',
        'OptimizationGuideModelDownloading',
        'OptimizationHints',
        // A process kept ready for the next foreign page, which most people never open.
        'SpareRendererForSitePerProcess',
      ],
    ],
    // What can't be switched off asks here instead of at the browser's maker.
    ['component-updater', [`url-source=${nowhere}`]],
    ['apps-gallery-update-url', [nowhere]],
    ['gaia-url', [nowhere]],
  ]);
  if (headless) {
    all.set('headless', ['new']);
    // Here windows have an address line that nobody sees. The pages under it cost a third of the start's work.
    all.get('disable-features')!.push('WebUIOmniboxPopup', 'WebUIOmniboxAimPopup');
    all.set('screen-info', ['{1920x1080}']);
  } else all.set('ozone-platform', ['x11']);
  if (debuggingPort !== undefined) all.set('remote-debugging-port', [String(debuggingPort)]);
  // The browser heeds only the last of two equal switches.
  for (const [name, values] of switches) all.set(name, [...(all.get(name) ?? []), ...values]);
  const own = [...all].map(([name, values]) =>
    values.length ? `--${name}=${values.join(',')}` : `--${name}`,
  );
  return [...own, ...sandboxSwitch()];
}

/**
 * When a client was killed, its browser lives on for a moment. A new one would hand itself over to it and end.
 */
async function endOfLastBrowser(profile: string): Promise<void> {
  const limit = performance.now() + 3000;
  for (let pid = lastBrowser(profile); pid; pid = lastBrowser(profile)) {
    if (performance.now() > limit) process.kill(pid, 'SIGKILL');
    await sleep(20);
  }
}

/** The process that holds the profile, if it still runs. */
function lastBrowser(profile: string): number | undefined {
  try {
    const pid = Number(readlinkSync(path.join(profile, 'SingletonLock')).replace(/^.*-/, ''));
    const isOurs = readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(`--user-data-dir=${profile}\0`);
    return isOurs ? pid : undefined;
  } catch {
    return undefined;
  }
}
