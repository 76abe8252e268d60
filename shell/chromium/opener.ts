import { setTimeout as sleep } from 'node:timers/promises';
import type { Size } from '../types';
import type { Browser } from './browser';
import { evaluate } from './evaluate';
import type { Extension } from './extension';
import type { Frames } from './frames';
import { within } from './limit';
import { BrowserBounds } from './nativeWindow/browserBounds';
import { HeadlessWindow } from './nativeWindow/headlessWindow';
import type { NativeWindow } from './nativeWindow/nativeWindow';
import type { X11, XWindow } from './nativeWindow/x11';
import { X11Window } from './nativeWindow/x11Window';
import type { Session } from './protocol';
import type { Target } from './target';

/** Without its first window the client ends. On a very busy machine the browser takes half a minute to start. */
const openLimitMs = 60_000;

export interface OpenedWindow {
  target: Target;
  /** It takes some more questions. */
  native: Promise<NativeWindow>;
}

interface Look {
  size: Size;
  popup: boolean;
  /** Seen before the page is. */
  background: string;
}

/** People change the scale of their desktop while the client runs. */
async function scaleOf(session: Session): Promise<() => Promise<number>> {
  const atFirst = await evaluate<number>(session, 'devicePixelRatio');
  return () =>
    session.send<{ screenInfos: { devicePixelRatio: number }[] }>('Emulation.getScreenInfos').then(
      ({ screenInfos }) => screenInfos[0]?.devicePixelRatio ?? atFirst,
      () => atFirst, // an older browser
    );
}

/** Opens the browser's windows. On a display they come one after another, so that each is known by its turn. */
export class WindowOpener {
  private turn: Promise<unknown> = Promise.resolve();
  private readonly expected = new Map<string, (target: Target) => void>();
  private awaited?: { background: string; created: Set<XWindow>; take(window: XWindow): void };

  constructor(
    private readonly needs: {
      /** The client's. */
      name: string;
      browser: Browser;
      frames: Frames;
      extension: Extension;
      /** Null without a display. */
      x11: X11 | null;
    },
  ) {
    const { browser, frames, x11 } = needs;
    frames.windowOpened.on(target => {
      const take = this.expected.get(target.url);
      if (take) take(target);
      // Whatever a page managed to open all the same.
      else void browser.protocol.browser.send('Target.closeTarget', { targetId: target.id }).catch(() => {});
    });
    x11?.created.on(window => {
      this.awaited?.created.add(window);
      void this.colour(window);
    });
    x11?.mapped.on(window => void this.takeMapped(window));
    x11?.named.on((window, title) => void this.nameRightly(window, title));
  }

  /** A hidden window that shows this address of the shell's own pages. */
  open(address: string, { size, popup, background }: Look): Promise<OpenedWindow> {
    const { x11 } = this.needs;
    if (!x11) return this.openHeadless(address, size);
    const opening = this.turn.then(() => this.openOnDisplay(x11, address, popup, background));
    this.turn = opening.catch(() => {});
    return opening;
  }

  private async openHeadless(address: string, size: Size): Promise<OpenedWindow> {
    const target = this.expect(address);
    const options = { url: address, newWindow: true, ...size };
    await this.needs.browser.protocol.browser.send('Target.createTarget', options);
    const found = await target;
    const native = BrowserBounds.of(found.session).then(bounds => new HeadlessWindow(bounds));
    return { target: found, native };
  }

  private async openOnDisplay(x11: X11, address: string, popup: boolean, background: string) {
    const mapped = new Promise<XWindow>(take => {
      this.awaited = { background, created: new Set(), take };
    });
    const opened = Promise.all([this.expect(address), within(mapped, openLimitMs, 'The X server')]);
    if (popup) await this.openPopup(address);
    else this.needs.browser.openAppWindow(address);
    const [target, window] = await opened;
    return { target, native: this.find(x11, window, target.session) };
  }

  private async find(x11: X11, window: XWindow, session: Session): Promise<NativeWindow> {
    const [bounds, scale] = await Promise.all([BrowserBounds.of(session), scaleOf(session)]);
    const native = new X11Window(x11, window, bounds, scale);
    session.detached.on(native.stopListening);
    return native;
  }

  /** Any other new window may take the focus from the one that somebody is typing in. */
  private async openPopup(url: string): Promise<void> {
    const options = JSON.stringify({ url, type: 'popup', focused: false });
    await this.needs.extension.evaluate(`chrome.windows.create(${options}).then(() => {})`);
  }

  private async expect(address: string): Promise<Target> {
    const opened = new Promise<Target>(resolve => this.expected.set(address, resolve));
    const loaded = opened.then(target => target.loaded.then(() => target));
    try {
      return await within(loaded, openLimitMs, 'A window');
    } finally {
      this.expected.delete(address);
    }
  }

  /** Else a light window flashes in a dark theme. The browser tells whose a window is shortly after making it. */
  private async colour(window: XWindow): Promise<void> {
    const { awaited } = this;
    const { browser, x11 } = this.needs;
    for (; awaited && awaited === this.awaited; await sleep(1)) {
      const owner = await x11!.processOf(window);
      if (owner === browser.processId) x11!.setBackground(window, awaited.background);
      if (owner) return;
    }
  }

  /** Until a window's page has a title, the browser names it after the file, and the task bar says so. */
  private async nameRightly(window: XWindow, title: string): Promise<void> {
    const { x11, browser, name } = this.needs;
    const isFile = /\b(frame|blank)\.html\b/.test(title);
    if (isFile && (await x11!.processOf(window)) === browser.processId) await x11!.setName(window, name);
  }

  /** The browser can only open windows that are shown, so they are hidden the moment they appear. */
  private async takeMapped(window: XWindow): Promise<void> {
    const { x11, browser } = this.needs;
    // One that was hidden or minimised may come back at this moment.
    if (!this.awaited?.created.has(window) || (await x11!.processOf(window)) !== browser.processId) return;
    const { awaited } = this;
    this.awaited = undefined;
    x11!.hide(window);
    awaited?.take(window);
  }
}
