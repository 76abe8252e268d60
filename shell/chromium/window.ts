import { pathToFileURL } from 'node:url';
import { Holdable, Signal, type Stop } from '../signal';
import type {
  NetworkWatcher,
  Rectangle,
  ShellLog,
  ShellWindow,
  Size,
  ViewOptions,
  WindowOptions,
} from '../types';
import { evaluate } from './evaluate';
import type { Frames } from './frames';
import type { NativeWindow } from './nativeWindow';
import type { OpenedWindow, WindowOpener } from './opener';
import { FramePage } from './page';
import type { Session } from './protocol';
import { FrameView } from './view';

export interface WindowNeeds {
  opener: Promise<WindowOpener>;
  frames: Promise<Frames>;
  /** Address of the folder with the shell's own pages. */
  shellPages: string;
  /** Address of the application's pages. */
  pagesFolder: string;
  log: ShellLog;
}

export class BrowserWindow implements ShellWindow {
  private static lastId = 0;

  readonly id = ++BrowserWindow.lastId;
  readonly readyToShow = new Signal();
  readonly closeRequested = new Signal<[request: Holdable]>();
  readonly closed = new Signal();
  readonly resized = new Signal();
  readonly moved = new Signal();
  readonly focusChanged = new Signal<[focused: boolean]>();
  readonly minimizedChanged = new Signal<[minimized: boolean]>();
  readonly maximizedChanged = new Signal<[maximized: boolean]>();
  readonly fullScreenChanged = new Signal<[fullScreen: boolean]>();
  /** The window wants the focus; without a display nobody else gives it. */
  readonly activated = new Signal();
  readonly pageAdded = new Signal<[page: FramePage]>();
  readonly page: FramePage | null;
  destroyed = false;
  visible = false;
  minimized = false;
  maximized = false;
  fullScreen = false;
  focused = false;
  bounds: Rectangle;
  contentSize: Size;
  native?: NativeWindow;
  private allViews: FrameView[] = [];
  private readonly opened: Promise<OpenedWindow>;
  private lastWork: Promise<unknown> = Promise.resolve();
  private isReady = false;
  private isClosing = false;
  private isReading = false;
  private hasChanged = false;

  constructor(
    private readonly options: WindowOptions,
    private readonly needs: WindowNeeds,
  ) {
    const { width, height, position = { x: 0, y: 0 }, content } = options;
    this.bounds = { ...position, width, height };
    this.contentSize = { width, height };
    this.opened = this.open();
    this.opened.catch(error => {
      if (this.destroyed) return;
      needs.log.error('[shell] a window does not open:', error);
      this.destroy();
    });
    this.page = content === 'frame' ? null : this.makePage(content);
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
      target: this.opened.then(({ target }) => target),
      frames: this.needs.frames,
      pagesFolder: this.needs.pagesFolder,
      highestLevel: () => Math.max(0, ...this.allViews.map(other => other.level)),
      focusWindow: () => this.focus(),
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
  }

  showInactive(): void {
    this.visible = true;
    this.do(native => native.show(false));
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
    this.inPage('text => { document.title = text }', title);
  }

  setShape(rectangles: Rectangle[]): void {
    this.do(native => native.setShape(rectangles));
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
      .then(({ target }) => target.session.send('Target.closeTarget', { targetId: target.id }))
      .catch(() => {});
    setImmediate(() => this.closed.emit());
  }

  watchNetwork(watcher: NetworkWatcher): Stop {
    const watching = this.opened.then(({ target }) => target.network.watch(watcher));
    watching.catch(() => {}); // the window never opened
    return () => void watching.then(stop => stop()).catch(() => {});
  }

  pages(): FramePage[] {
    return this.page ? [this.page] : this.allViews.map(view => view.page);
  }

  /** The page has another size, and so has the window. */
  takeContentSize(size: Size): void {
    if (size.width === this.contentSize.width && size.height === this.contentSize.height) return;
    this.contentSize = size;
    this.resized.emit();
    void this.readState();
  }

  takeFocus(focused: boolean): void {
    if (focused === this.focused) return;
    this.focused = focused;
    this.focusChanged.emit(focused);
  }

  isShownBy(session: Session): boolean {
    return this.session === session;
  }

  private session?: Session;

  private async open(): Promise<OpenedWindow> {
    const { options, needs } = this;
    const [opener, frames] = await Promise.all([needs.opener, needs.frames]);
    const file = options.content === 'frame' ? 'frame.html' : 'blank.html';
    const { width, height, popup = false } = options;
    const address = `${needs.shellPages}${file}?window=${this.id}`;
    const opened = await opener.open(address, { width, height }, popup);
    const { native, target } = opened;
    this.session = target.session;
    target.session.detached.on(() => this.destroy());
    if (this.page) frames.assign(target.id, this.page);
    await this.dress(native, target.session);
    this.native = native;
    native.changed.on(() => void this.readState());
    void this.readState();
    return opened;
  }

  /** Everything that must be so before the window is seen. */
  private async dress(native: NativeWindow, session: Session): Promise<void> {
    const { position, width, height, title, background, popup } = this.options;
    await native.setBounds({ ...position, width, height });
    if (popup) await native.becomePopup();
    else await native.setRights(this.rights());
    const look = JSON.stringify({ title, background });
    await evaluate(
      session,
      `(({ title, background }) => {
        document.title = title;
        document.documentElement.style.background = background;
      })(${look})`,
    );
    this.showIcon(session);
  }

  private makePage(content: 'own' | 'outside'): FramePage {
    const page = new FramePage(content, {
      window: this.opened.then(({ target }) => target),
      beforeLoad: async () => {},
      focus: () => this.focus(),
      setZoom: factor =>
        this.inPage('text => { document.documentElement.style.zoom = text }', String(factor)),
      remove: () => this.destroy(),
    });
    page.documentReady.on(() => this.session && this.showIcon(this.session));
    page.loaded.once(() => {
      this.ready();
      // Else the mouse's back button leads to the page that the window was opened with.
      void this.session?.send('Page.resetNavigationHistory').catch(() => {});
    });
    return page;
  }

  /** The window manager shows a page's picture as the window's. */
  private showIcon(session: Session): void {
    if (!this.options.icon) return;
    const add = `href => document.querySelector('link[rel~=icon]')
      || document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href }))`;
    const icon = JSON.stringify(pathToFileURL(this.options.icon).href);
    void evaluate(session, `(${add})(${icon})`).catch(() => {}); // the page is gone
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
      .then(([{ native }]) => (this.destroyed ? undefined : work(native)))
      .catch(error => this.destroyed || this.needs.log.warn('[shell] a window refuses:', error));
  }

  private inPage(text: string, argument: string): void {
    void this.opened
      .then(({ target }) => evaluate(target.session, `(${text})(${JSON.stringify(argument)})`))
      .catch(() => {});
  }

  private async readState(): Promise<void> {
    this.hasChanged = true;
    if (this.isReading) return;
    this.isReading = true;
    while (this.hasChanged && !this.destroyed) {
      this.hasChanged = false;
      const state = await this.native?.state().catch(() => undefined);
      if (!state || this.destroyed) break;
      const { bounds, minimized, maximized, fullScreen } = state;
      // Minimised windows lie wherever the window manager puts them aside.
      const hasMoved = !minimized && (bounds.x !== this.bounds.x || bounds.y !== this.bounds.y);
      if (!minimized) this.bounds = bounds;
      if (hasMoved) this.moved.emit();
      // A hidden window counts as minimised for some window managers.
      if (this.visible && minimized !== this.minimized)
        this.minimizedChanged.emit((this.minimized = minimized));
      if (maximized !== this.maximized) this.maximizedChanged.emit((this.maximized = maximized));
      if (fullScreen !== this.fullScreen) this.fullScreenChanged.emit((this.fullScreen = fullScreen));
    }
    this.isReading = false;
  }
}
