import { spawn } from 'node:child_process';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { Holdable, Signal } from '../signal';
import type { FolderName, PageCalls, ShellApp, ShellOptions, ShellPage } from '../types';
import type { DesktopEntries } from './desktop/desktopEntries';
import type { DesktopSession } from './desktop/desktopSession';
import type { Engine } from './engine';
import type { InstanceLock } from './instanceLock';
import type { Windows } from './windows';

export class Application implements ShellApp {
  readonly name: string;
  readonly version: string;
  readonly startFailed: Signal<[error: unknown]>;
  readonly pageCreated = new Signal<[page: ShellPage]>();
  readonly pageProcessGone = new Signal<[reason: string, exitCode: number]>();
  readonly pageGone = new Signal<[page: ShellPage, reason: string, exitCode: number | undefined]>();
  readonly childProcessGone = new Signal<[kind: string, reason: string, exitCode: number | undefined]>();
  readonly quitRequested = new Signal<[request: Holdable]>();
  readonly willQuit = new Signal();
  readonly allWindowsClosed = new Signal();
  readonly activated = new Signal();
  readonly addressOpened = new Signal<[address: string]>();
  readonly secondLaunch: Signal<[args: string[]]>;
  /** Set by what ends the client first; failures that follow from it change nothing. */
  private endCode?: number;
  private startsAgain = false;
  private isFirst?: Promise<boolean>;

  constructor(
    private readonly needs: {
      options: ShellOptions;
      engine: Engine;
      windows: Windows;
      lock: InstanceLock;
      entries: DesktopEntries;
      session: DesktopSession;
      downloads: string;
    },
  ) {
    const { options, engine, windows, lock, session } = needs;
    this.name = options.name;
    this.version = options.version;
    this.startFailed = engine.startFailed;
    this.secondLaunch = lock.secondLaunch;
    windows.pageCreated.on(page => this.pageCreated.emit(page));
    windows.allClosed.on(() => {
      if (this.endCode === undefined) this.allWindowsClosed.emit();
    });
    engine.pageGone.on((...gone) => this.pageGone.emit(...gone));
    engine.pageProcessGone.on((...gone) => this.pageProcessGone.emit(...gone));
    engine.ended.on(how => this.takeEngineEnd(how));
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit());
    session.ending.on(() => this.quit());
  }

  get sessionIsEnding(): boolean {
    return this.needs.session.isEnding;
  }

  componentVersions() {
    return [
      { name: 'shell', version: this.version },
      { name: 'node', version: process.versions.node },
      { name: 'chromium', version: this.needs.engine.version },
    ];
  }

  async whenReady(): Promise<void> {}

  useLightSystemTheme(): void {
    this.needs.engine.usesLightTheme = true;
  }

  folder(name: FolderName): string {
    switch (name) {
      case 'userData':
        return this.needs.options.userData;
      case 'appData':
        return process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config');
      case 'temp':
        return tmpdir();
      case 'downloads':
        return this.needs.downloads;
      case 'home':
        return homedir();
    }
  }

  appendSwitch(name: string, value?: string): void {
    const { switches } = this.needs.engine;
    switches.set(name, [...(switches.get(name) ?? []), ...(value === undefined ? [] : [value])]);
  }

  async startBrowser(): Promise<void> {
    this.isFirst ??= this.needs.lock.take(process.argv.slice(2));
    if (await this.isFirst) this.needs.engine.start();
  }

  async takeSingleInstanceLock(): Promise<boolean> {
    if (!this.isFirst) await this.startBrowser();
    if (!(await this.isFirst)) return false;
    await this.needs.lock.listen();
    const { session, entries, options } = this.needs;
    session.join().catch(error => options.log.warn('[Session] its end goes unnoticed:', error));
    entries
      .renewLoginItem()
      .catch(error => options.log.warn('[shell] the login item stays as it was:', error));
    return true;
  }

  serveCalls(calls: PageCalls): void {
    this.needs.engine.serveCalls(calls);
  }

  pages(): ShellPage[] {
    return this.needs.windows.all().flatMap(window => window.pages().filter(page => !page.destroyed));
  }

  quit(): void {
    if (this.endCode !== undefined) return;
    this.needs.lock.stopListening();
    const request = new Holdable();
    this.quitRequested.emit(request);
    if (request.held) return;
    this.endCode = 0;
    void this.end();
  }

  exit(code: number): never {
    this.needs.lock.release();
    const { VD_START_AGAIN_CODE, VD_QUIT_CODE = 0 } = process.env;
    if (this.startsAgain && VD_START_AGAIN_CODE) process.exit(Number(VD_START_AGAIN_CODE));
    if (this.startsAgain) {
      // Not with the link that started this one: it would be opened once more.
      const args = process.argv.slice(1).filter(arg => !/^[\w-]+:\/\//.test(arg));
      spawn(process.execPath, args, { detached: true, stdio: 'ignore' }).unref();
    }
    // Whoever started the client can tell an orderly end from one that just happened.
    process.exit((this.endCode ?? code) || Number(VD_QUIT_CODE));
  }

  relaunch(): void {
    this.startsAgain = true;
  }

  registerUrlScheme(scheme: string): Promise<void> {
    return this.needs.entries.registerUrlScheme(scheme);
  }

  startsAtLogin(): Promise<boolean> {
    return this.needs.entries.startsAtLogin();
  }

  setStartsAtLogin(starts: boolean): Promise<void> {
    return this.needs.entries.setStartsAtLogin(starts);
  }

  /** Desktops here have no dock that shows one. */
  setDockBadge(): void {}

  private async end(): Promise<void> {
    await this.needs.windows.closeAll();
    this.willQuit.emit();
    await this.needs.session.leave();
    await this.needs.engine.stop();
    this.exit(0);
  }

  /** Without its windows the client can do nothing more for anybody. */
  private takeEngineEnd(how: string | number | null): void {
    if (this.endCode !== undefined) return;
    const { engine, options } = this.needs;
    this.endCode = engine.displayIsGone ? 0 : 1;
    if (engine.displayIsGone) {
      options.log.warn('[shell] the display is gone, and the browser with it');
    } else {
      options.log.error('[shell] the browser has ended by itself:', how);
      const reason = typeof how === 'string' ? how : 'exited';
      this.childProcessGone.emit('browser', reason, Number(how) || undefined);
    }
    // The log is written in the background.
    setTimeout(() => this.exit(1), 300);
  }
}
