import { readFileSync } from 'node:fs';
import path from 'node:path';
import { pageBinding } from '../messages';
import { Signal } from '../signal';
import type { PageCalls, Point, ShellOptions, ShellPage, Size } from '../types';
import { Browser, findChromium } from './browser';
import { tellDeadProcesses } from './deadProcesses';
import { Deferred } from './deferred';
import type { Extension } from './extension';
import { Frames } from './frames';
import type { Keys } from './keys';
import { within } from './limit';
import type { X11, XWindow } from './nativeWindow/x11';
import type { FetchDispatcher } from './network/fetch';
import { WindowOpener } from './opener';
import { PageDesk } from './pageDesk';

/** After this it is told in the log. A slow machine needs more than ten seconds. */
const extensionLimitMs = 60_000;

/** The browser with everything that speaks to it: started once, after the client holds its lock. */
export class Engine {
  readonly switches = new Map<string, string[]>();
  readonly startFailed = new Signal<[error: unknown]>();
  readonly ended = new Signal<[how: string | number | null]>();
  readonly pageProcessGone = new Signal<[reason: string, exitCode: number]>();
  readonly pageGone = new Signal<[page: ShellPage, reason: string, exitCode: number | undefined]>();
  readonly resized = new Signal<[frameId: string, size: Size]>();
  /** With a window's close button. */
  readonly closeAsked = new Signal<[frameId: string, refuse: () => void]>();
  readonly focused = new Signal<[window: XWindow]>();
  readonly frames = new Deferred<Frames>();
  readonly opener = new Deferred<WindowOpener>();
  /** The browser needs its time; what can be loaded meanwhile waits for this. */
  readonly started = new Deferred<void>();
  usesLightTheme = false;
  version = '';
  private browser?: Promise<Browser>;
  private x11: X11 | null = null;
  private isStopping = false;
  private calls?: PageCalls;

  constructor(
    private readonly needs: {
      options: ShellOptions;
      pagesFolder: string;
      shellPages: string;
      fetch: FetchDispatcher;
      extension: Extension;
      keys: Keys;
    },
  ) {}

  serveCalls(calls: PageCalls): void {
    this.calls = calls;
  }

  start(): void {
    const { options } = this.needs;
    const program = findChromium();
    if (!program) giveUp('Chromium is missing. Install it, or name the program in the variable VD_CHROMIUM.');
    if (!options.headless && !process.env.DISPLAY)
      giveUp('There is no display to open a window on. Start it from a desktop, or with --headless.');
    this.run(program).catch(error => {
      if (!this.isStopping) this.startFailed.emit(error);
    });
  }

  /** Also in the middle of a start; a browser that never gets ready ends with this process. */
  async stop(): Promise<void> {
    this.isStopping = true;
    const browser = this.browser && within(this.browser, 2000, 'The start of the browser');
    await browser?.then(started => started.stop()).catch(() => {});
  }

  /** With the end of a desktop session. A browser without windows needs none. */
  get displayIsGone(): boolean {
    return this.x11?.isGone ?? false;
  }

  async pointer(): Promise<Point> {
    return (await this.x11?.pointer()) ?? { x: 0, y: 0 };
  }

  private async run(program: string): Promise<void> {
    const { options, pagesFolder, shellPages, fetch, extension, keys } = this.needs;
    const { headless, debuggingPort, log } = options;
    // Else the desktop takes the windows for the browser's own.
    this.switches.set('class', [options.name]);
    this.browser = Browser.start(program, {
      profile: path.join(options.userData, 'browser'),
      crashFolder: path.join(options.userData, 'crash'),
      headless,
      debuggingPort,
      switches: this.switches,
    });
    this.started.resolve();
    const [browser, x11] = await Promise.all([this.browser, headless ? null : connectToX11()]);
    this.x11 = x11;
    browser.ended.on(how => this.ended.emit(how));
    const { protocol } = browser;
    const frames = new Frames({
      protocol,
      fetch,
      script: this.makeScript(),
      binding: pageBinding,
      ownFolders: [pagesFolder, shellPages],
      usesLightTheme: this.usesLightTheme,
      log,
    });
    const desk = new PageDesk({ frames, fetch, calls: () => this.calls, log });
    frames.pageGone.on((...gone) => this.pageGone.emit(...gone));
    desk.keyPressed.on(key => keys.press(key));
    desk.resized.on((frameId, size) => this.resized.emit(frameId, size));
    frames.closeAsked.on((frameId, refuse) => this.closeAsked.emit(frameId, refuse));
    x11?.focused.on(window => this.focused.emit(window));
    // The browser works them off in their order: the first window needn't wait for the answers.
    const prepared = Promise.all([
      tellDeadProcesses(protocol, (...gone) => this.pageProcessGone.emit(...gone)),
      // What the host wants to have it fetches itself.
      protocol.browser.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
      frames.start(),
    ]);
    this.frames.resolve(frames);
    this.opener.resolve(new WindowOpener({ name: options.name, browser, frames, extension, x11 }));
    await prepared;
    // After the first window, which needs nothing of it.
    within(extension.start(protocol), extensionLimitMs, "The browser's extension").catch(error => {
      if (!this.isStopping) log.error('[shell] the extension does not start:', error);
    });
    const { product } = await protocol.browser.send<{ product: string }>('Browser.getVersion');
    this.version = product.replace(/^.*\//, '');
  }

  /** The runtime of the shell and, for the application's own documents, the bridge. */
  private makeScript(): string {
    const { options, pagesFolder } = this.needs;
    const runtime = readFileSync(path.join(options.shellPages, 'runtime.js'), 'utf8');
    const bridge = readFileSync(options.pageScript, 'utf8');
    return `(() => {
      const place = ${JSON.stringify({ pagesFolder })};
      ${runtime}
      if (place.transport) (transport => {
        Object.assign(globalThis, ${JSON.stringify(options.pageGlobals ?? {})});
        ${bridge}
      })(place.transport);
    })();`;
  }
}

async function connectToX11(): Promise<X11> {
  const { X11 } = await import('./nativeWindow/x11');
  return X11.connect();
}

function giveUp(reason: string): never {
  console.error(reason);
  process.exit(1);
}
