import { setTimeout as sleep } from 'node:timers/promises';
import { Holdable, Signal, type Stop } from '../signal';
import type {
  NavigationWatcher,
  Rectangle,
  ShellLog,
  ShellWindow,
  ViewOptions,
  WindowOptions,
} from '../types';
import type { Engine } from './engine';
import { within } from './limit';
import type { NativeWindow } from './nativeWindow/nativeWindow';
import { TrackedWindow } from './nativeWindow/trackedWindow';
import type { OpenedWindow } from './opener';
import { FramePage } from './page';
import type { Session } from './protocol';
import type { Target } from './target';
import { FrameView } from './view';
import { setLook, setTitle, setZoom, showIcon } from './windowLook';

const workLimitMs = 5000;
/** By then a desktop takes pictures in a new size; on a busy machine only after the second. */
const redrawPausesMs = [300, 2000];
const closeAgainMs = 500;
/** A page whose process dies again so soon is not loaded once more by itself. */
const leastLifeMs = 10_000;

export interface WindowNeeds {
  engine: Engine;
  /** Address of the folder with the shell's own pages. */
  shellPages: string;
  /** Address of the application's pages. */
  pagesFolder: string;
  log: ShellLog;
}

export class BrowserWindow extends TrackedWindow implements ShellWindow {
  private static lastId = 0;

  readonly id = ++BrowserWindow.lastId;
  readonly readyToShow = new Signal();
  readonly closeRequested = new Signal<[request: Holdable]>();
  readonly closed = new Signal();
  /** The window wants the focus; without a display nobody else gives it. */
  readonly activated = new Signal();
  readonly shown = new Signal();
  readonly pageAdded = new Signal<[page: FramePage]>();
  readonly page: FramePage | null;
  /** Of the window's own document; views have others. */
  mainFrame?: string;
  private allViews: FrameView[] = [];
  /** It gets the focus back with the window, whatever a person has clicked meanwhile. */
  private focusedView?: FrameView;
  /** Its document is there, and views can come into it. */
  private readonly found: Promise<OpenedWindow>;
  /** It is as it shall be seen. */
  private readonly opened: Promise<{ target: Target; native: NativeWindow }>;
  private lastWork: Promise<unknown> = Promise.resolve();
  private inputBlocks = 0;
  private isReady = false;
  private isClosing = false;
  /** Once a window was minimised, the browser gives its keys to nobody. */
  private hasLostKeys = false;
  private wasFullScreen = false;
  private lastDeath = Number.NEGATIVE_INFINITY;
  private stopAwaitingFrame: Stop = () => {};

  constructor(
    private readonly options: WindowOptions,
    private readonly needs: WindowNeeds,
  ) {
    const { width, height, position = { x: 0, y: 0 }, content } = options;
    super({ ...position, width, height });
    this.found = this.open();
    this.opened = this.found.then(found => this.dress(found));
    this.opened.catch(error => {
      if (this.destroyed) return;
      needs.log.error('[shell] a window does not open:', error);
      this.destroy();
    });
    this.page = content === 'frame' ? null : this.makePage(content);
    this.focusChanged.on(focused => focused && this.focusedView?.takeFocus());
    this.focusChanged.on(() => this.regainKeys());
    this.minimizedChanged.on(minimized => {
      this.hasLostKeys ||= minimized;
      this.regainKeys();
      // The browser doesn't notice that a window comes back which fills the screen, and would leave it dead.
      if (minimized) this.wasFullScreen = this.fullScreen;
      if (this.wasFullScreen) this.setFullScreen(!minimized);
    });
    this.resized.on(() => void this.redraw());
  }

  get content(): WindowOptions['content'] {
    return this.options.content;
  }

  get isPopup(): boolean {
    return this.options.popup ?? false;
  }

  get views(): readonly FrameView[] {
    return [...this.allViews].sort((a, b) => a.level - b.level);
  }

  addView({ content, place }: ViewOptions): FrameView {
    const levels = this.allViews.map(view => view.level);
    const level = place === 'top' ? Math.max(0, ...levels) + 1 : Math.min(0, ...levels) - 1;
    const view = new FrameView({
      content,
      level,
      target: this.found.then(({ target }) => target),
      frames: this.needs.engine.frames.promise,
      pagesFolder: this.needs.pagesFolder,
      highestLevel: () => Math.max(0, ...this.allViews.map(other => other.level)),
      focused: () => {
        this.focusedView = view;
        this.focus();
      },
      removed: () => {
        this.allViews = this.allViews.filter(other => other !== view);
      },
    });
    this.allViews.push(view);
    view.page.loaded.once(() => this.ready());
    this.pageAdded.emit(view.page);
    return view;
  }

  show(): void {
    this.visible = true;
    this.do(native => native.show(true));
    this.activated.emit();
    this.shown.emit();
  }

  showInactive(): void {
    this.visible = true;
    this.do(native => native.show(false));
    this.shown.emit();
  }

  replace(previous: ShellWindow): void {
    const painted = () => (this.destroyed ? undefined : this.pages()[0]?.painted());
    void within(this.lastWork.then(painted), workLimitMs, 'A window')
      .catch(() => {}) // two windows for good would be worse than none for a moment
      .then(() => previous.close());
  }

  hide(): void {
    this.visible = false;
    this.do(native => native.hide());
  }

  focus(): void {
    if (!this.visible) return;
    this.do(native => native.activate());
    this.activated.emit();
  }

  moveToTop(): void {
    this.do(native => native.raise());
  }

  forgetSelection(): void {
    this.do(native => native.forgetSelection());
  }

  minimize(): void {
    this.do(native => native.minimize());
  }

  maximize(): void {
    this.do(native => native.setMaximized(true));
  }

  unmaximize(): void {
    this.do(native => native.setMaximized(false));
  }

  restore(): void {
    this.do(native => native.activate());
  }

  setFullScreen(fullScreen: boolean): void {
    this.do(native => native.setFullScreen(fullScreen));
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.bounds = { ...this.bounds, ...bounds };
    this.do(native => native.setBounds(bounds));
  }

  setResizable(resizable: boolean): void {
    this.options.resizable = resizable;
    this.do(native => native.setRights(this.rights()));
  }

  setTitle(title: string): void {
    this.inPage(session => setTitle(session, title));
  }

  blockInput(): Stop {
    const tell = () => {
      const ignore = this.inputBlocks > 0;
      this.inPage(session => session.send('Input.setIgnoreInputEvents', { ignore }));
    };
    this.inputBlocks++;
    tell();
    return () => {
      this.inputBlocks--;
      tell();
    };
  }

  setShape(rectangles: Rectangle[], radius = 0): void {
    this.do(native => native.setShape(rectangles, radius));
  }

  close(): void {
    if (this.destroyed || this.isClosing) return;
    const request = new Holdable();
    this.closeRequested.emit(request);
    if (request.held || this.destroyed) return;
    this.isClosing = true;
    void this.runUnloadHandlers().then(() => this.destroy());
  }

  async runUnloadHandlers(limitMs?: number): Promise<void> {
    await Promise.all(this.pages().map(page => page.runUnloadHandlers(limitMs)));
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.visible = false;
    for (const page of this.pages()) page.end();
    void this.opened
      .catch(() => this.found) // it couldn't be dressed, and would run on unseen
      .then(({ target }) => closeForGood(target))
      .catch(() => {}); // it is gone
    setImmediate(() => this.closed.emit());
  }

  watchNavigations(watcher: NavigationWatcher): Stop {
    const watching = this.opened.then(({ target }) => target.network.watch(watcher));
    watching.catch(() => {}); // the window never opened
    return () => void watching.then(stop => stop()).catch(() => {});
  }

  pages(): FramePage[] {
    return this.page ? [this.page] : this.allViews.map(view => view.page);
  }

  private async open(): Promise<OpenedWindow> {
    const { options, needs } = this;
    const opener = await needs.engine.opener.promise;
    const frames = await needs.engine.frames.promise;
    const file = options.content === 'frame' ? 'frame.html' : 'blank.html';
    const { width, height, popup = false, background } = options;
    const address = `${needs.shellPages}${file}?window=${this.id}`;
    const opened = await opener.open(address, { size: { width, height }, popup, background });
    const { target } = opened;
    this.mainFrame = target.id;
    target.session.detached.on(() => this.destroy());
    target.session.on('Inspector.targetCrashed', () => this.revive(target.session));
    if (this.page) frames.assign(target.id, this.page);
    return opened;
  }

  /** Everything that must be so before the window is seen. */
  private async dress({ target, native: found }: OpenedWindow) {
    const { position, width, height, title, background, popup } = this.options;
    const native = await found;
    await native.setBounds({ ...position, width, height });
    if (popup) await native.becomePopup();
    else await native.setRights(this.rights());
    await setLook(target.session, title, background);
    this.showIcon();
    this.track(native);
    return { target, native };
  }

  /** The process of its page has died: what the window showed is loaded anew. */
  private revive(session: Session): void {
    const now = performance.now();
    const isHopeless = now - this.lastDeath < leastLifeMs;
    this.lastDeath = now;
    if (!this.page) this.restoreViews(session);
    // Then the browser's own page about the crash stays, with a button that tries once more.
    if (isHopeless || this.page?.loadFirstAgain()) return;
    void session.send('Page.reload').catch(() => {}); // the window is gone
  }

  /** As soon as the frame page is there again. */
  private restoreViews(session: Session): void {
    this.stopAwaitingFrame();
    const frameLoaded = new Promise<void>(resolve => {
      this.stopAwaitingFrame = session.on('Page.loadEventFired', () => {
        this.stopAwaitingFrame();
        resolve();
      });
    });
    for (const view of this.allViews) view.restore(frameLoaded);
    const { title, background } = this.options;
    void frameLoaded.then(() => {
      this.inPage(() => setLook(session, title, background));
      this.showIcon();
    });
  }

  private regainKeys(): void {
    if (!this.hasLostKeys || this.minimized || !this.focused) return;
    this.hasLostKeys = false;
    this.inPage(session => session.send('Page.bringToFront'));
  }

  /** Some desktops miss the first picture in a new size, and show the old one until something moves. */
  private async redraw(): Promise<void> {
    const { contentSize } = this;
    for (const pauseMs of redrawPausesMs) {
      await sleep(pauseMs);
      if (contentSize !== this.contentSize || this.destroyed) return;
      this.do(native => native.redraw());
    }
  }

  private makePage(content: 'own' | 'outside'): FramePage {
    const page = new FramePage(
      content,
      {
        window: this.opened.then(({ target }) => target),
        begin: () => false,
        beforeLoad: async () => {},
        focus: () => this.focus(),
        setZoom: factor => this.inPage(session => setZoom(session, factor)),
        remove: () => this.destroy(),
      },
      this.needs.pagesFolder,
    );
    page.documentReady.on(() => this.showIcon());
    page.loaded.once(() => {
      this.ready();
      // Else the mouse's back button leads to the page that the window was opened with.
      this.inPage(session => session.send('Page.resetNavigationHistory'));
    });
    page.loadFailed.once(() => this.ready());
    return page;
  }

  private showIcon(): void {
    const { icon } = this.options;
    const isFile = !this.page?.url.startsWith('http');
    if (icon) this.inPage(session => showIcon(session, icon, isFile));
  }

  private ready(): void {
    if (this.isReady) return;
    this.isReady = true;
    const page = this.pages()[0];
    void (page?.painted() ?? Promise.resolve())
      .catch(() => {}) // shown late is better than never
      .then(() => this.destroyed || this.readyToShow.emit());
  }

  private rights() {
    const { minimum, resizable = true, minimizable = true, maximizable = true } = this.options;
    return { minimum, resizable, minimizable, maximizable: maximizable && resizable };
  }

  /** One after the other, as soon as the window is there: a window hidden and shown at once must end up shown. */
  private do(work: (native: NativeWindow) => Promise<void>): void {
    this.lastWork = Promise.all([this.opened, this.lastWork])
      .then(([{ native }]) => (this.destroyed ? undefined : within(work(native), workLimitMs, 'The display')))
      .catch(error => this.destroyed || this.needs.log.warn('[shell] a window refuses:', error));
  }

  private inPage(work: (session: Session) => Promise<void>): void {
    void this.opened.then(({ target }) => work(target.session)).catch(() => {}); // the window is gone
  }
}

/** The browser drops the command when a document comes into the window at that moment. */
async function closeForGood({ id, session }: Target): Promise<never> {
  for (;;) {
    await session.send('Target.closeTarget', { targetId: id });
    await sleep(closeAgainMs);
  }
}
