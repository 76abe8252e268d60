import { Signal } from '../signal';
import type { ShellPage, ShellWindow, ShellWindows, WindowOptions } from '../types';
import { within } from './limit';
import { X11Window } from './nativeWindow/x11Window';
import type { FramePage } from './page';
import { BrowserWindow, type WindowNeeds } from './window';

/** At the end of the client. Whoever has much to save has been asked before. */
const lastUnloadLimitMs = 1000;
const restoreLimitMs = 1000;

export class Windows implements ShellWindows {
  readonly pageCreated = new Signal<[page: FramePage]>();
  readonly allClosed = new Signal();
  readonly shown = new Signal<[window: ShellWindow]>();
  private open: BrowserWindow[] = [];

  constructor(
    private readonly needs: WindowNeeds,
    /** Without a display nobody but the host moves the focus. */
    private readonly headless: boolean,
  ) {
    const { engine } = needs;
    engine.resized.on((frameId, size) => this.showing(frameId)?.takeContentSize(size));
    engine.closeAsked.on((frameId, refuse) => void this.askToClose(this.showing(frameId), refuse));
    engine.focused.on(id =>
      this.takeFocus(this.all().find(({ native }) => native instanceof X11Window && native.id === id)),
    );
  }

  create(options: WindowOptions): BrowserWindow {
    const window = new BrowserWindow({ ...options }, this.needs);
    this.open.push(window);
    if (this.headless) window.activated.on(() => this.takeFocus(window));
    window.shown.on(() => this.shown.emit(window));
    window.pageAdded.on(page => this.pageCreated.emit(page));
    window.closed.on(() => {
      this.open = this.open.filter(other => other !== window);
      // An empty pop-up hides, and nobody could close it.
      if (this.open.every(({ isPopup }) => isPopup)) this.allClosed.emit();
    });
    if (window.page) this.pageCreated.emit(window.page);
    return window;
  }

  all(): BrowserWindow[] {
    return this.open.filter(window => !window.destroyed);
  }

  focused(): ShellWindow | null {
    return this.all().find(window => window.focused) ?? null;
  }

  of(page: ShellPage): ShellWindow | null {
    return this.all().find(window => window.pages().includes(page as FramePage)) ?? null;
  }

  private showing(frameId: string): BrowserWindow | undefined {
    return this.all().find(window => window.mainFrame === frameId);
  }

  /** Without asking; the pages' unload handlers run all the same. */
  async closeAll(): Promise<void> {
    const closing = this.all().map(async window => {
      const closed = new Promise<void>(resolve => window.closed.once(resolve));
      await window.runUnloadHandlers(lastUnloadLimitMs);
      window.destroy();
      await closed;
    });
    await Promise.all(closing);
  }

  /** The host decides in its own time, and refuses what the browser asks. */
  private async askToClose(window: BrowserWindow | undefined, refuse: () => void): Promise<void> {
    // The browser brings a minimised window back to ask there. Refused before that, it leaves the window dark.
    if (window?.minimized) {
      const restored = new Promise<void>(resolve => window.minimizedChanged.once(() => resolve()));
      await within(restored, restoreLimitMs, 'A window').catch(() => {}); // its page can't wait longer
    }
    refuse();
    window?.close();
  }

  private takeFocus(focused: BrowserWindow | undefined): void {
    for (const window of this.all()) window.takeFocus(window === focused);
  }
}
