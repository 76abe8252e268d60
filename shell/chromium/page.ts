import { type HostMessage, pageRuntime } from '../messages';
import { Holdable, Signal } from '../signal';
import type { ConsoleLine, KeyPress, LoadFailure, ShellPage } from '../types';
import { CallOrder } from './callOrder';
import { Deferred } from './deferred';
import { Deliveries } from './deliveries';
import { DevTools } from './devTools';
import { evaluate } from './evaluate';
import { LargeMessages } from './largeMessages';
import { within } from './limit';
import { codeOfNetError } from './network/netError';
import { enableNetwork } from './network/windowNetwork';
import type { Session } from './protocol';
import type { Target } from './target';

/** A page that hangs is left behind after this time. */
const unloadLimitMs = 3000;
const answerLimitMs = 5000;

/** Where a page is shown: in a window of its own, or in a view of a frame. */
export interface PagePlace {
  /** The window's target, once it is there. */
  readonly window: Promise<Target>;
  /** Answers whether the place is made with this document in it. */
  begin(url: string): boolean;
  /** What has to be done before another document can be shown. */
  beforeLoad(url: string): Promise<void>;
  focus(): void;
  setZoom(factor: number): void;
  /** Takes the page away without asking it. */
  remove(): void;
}

/** One document in the life of a frame. */
export interface PageDocument {
  session: Session;
  context: string;
}

/** One frame that the host made, whatever documents it shows in the course of time. */
export class FramePage implements ShellPage {
  private static lastId = 0;

  readonly id = ++FramePage.lastId;
  readonly navigated = new Signal<[url: string]>();
  readonly documentReady = new Signal();
  readonly loaded = new Signal();
  readonly loadFailed = new Signal<[failure: LoadFailure]>();
  readonly frameFailed = new Signal();
  readonly navigationWanted = new Signal<[navigation: Holdable, url: string, isClicked: boolean]>();
  readonly windowWanted = new Signal<[url: string]>();
  readonly keyDown = new Signal<[key: KeyPress]>();
  readonly heard = new Signal();
  readonly console = new Signal<[line: ConsoleLine]>();
  readonly closed = new Signal();
  readonly callOrder = new CallOrder();
  readonly largeMessages = new LargeMessages();
  url = '';
  destroyed = false;
  private frameId = new Deferred<string>();
  private document?: PageDocument;
  private deliveries?: Deliveries;
  private loader = '';
  private lastLoad = 0;
  /** The address that was to be shown last, also when nothing has come of it. */
  private lastWanted = '';
  /** The frame was made with the document that it shall show. */
  private isBeginning = false;
  private frameRate = 60;
  private zoomFactor = 1;
  private readonly devTools: DevTools;

  constructor(
    readonly content: 'own' | 'outside',
    private readonly place: PagePlace,
    /** Address of the application's pages. */
    private readonly pagesFolder: string,
  ) {
    this.devTools = new DevTools(place.window);
  }

  // — What the browser tells ——

  attach(frameId: string): void {
    this.frameId.resolve(frameId);
  }

  /** The frame shows another document. */
  commit(url: string, loader: string): void {
    // What a new frame shows until it is told an address.
    if (!this.url && url === 'about:blank') return;
    this.isBeginning = false;
    this.url = url;
    this.loader = loader;
    this.navigated.emit(url);
  }

  /** The frame shows that the address can't be reached. */
  fail(url: string): void {
    this.url = url;
    this.loader = '';
    if (!this.isBeginning) return;
    // The browser gives the reason only to those who navigate.
    this.isBeginning = false;
    this.load(url);
  }

  enter(document: PageDocument): void {
    this.document = document;
    this.deliveries = new Deliveries(document);
    if (this.frameRate < 60) this.tell({ kind: 'frameRate', perSecond: this.frameRate });
  }

  /** The process that showed it has died. */
  loseDocument(): void {
    this.document = undefined;
  }

  /** Shows the same address in another frame, as soon as there is one. */
  moveToNextFrame(): void {
    this.frameId = new Deferred();
    const url = this.url || this.lastWanted;
    this.url = '';
    this.load(url);
  }

  /** The process died before the first document was there. Answers whether that was so. */
  loadFirstAgain(): boolean {
    if (this.url || !this.lastWanted) return false;
    this.load(this.lastWanted);
    return true;
  }

  progress(loader: string, step: string): void {
    if (loader !== this.loader) return;
    if (step === 'DOMContentLoaded') this.documentReady.emit();
    if (step === 'load') this.loaded.emit();
  }

  isIn(session: Session): boolean {
    return this.document?.session === session;
  }

  /** Shows a document of the application: from its folder, or made in memory by the host. */
  get isOwn(): boolean {
    return this.content === 'own' && [this.pagesFolder, 'data:'].some(start => this.url.startsWith(start));
  }

  /** Shows this document now, and not another that was here before. */
  shows({ session, context }: PageDocument): boolean {
    return this.document?.session === session && this.document.context === context;
  }

  /** Answers false when the host holds the page where it is. */
  mayNavigate(url: string, isClicked: boolean): boolean {
    const navigation = new Holdable();
    this.navigationWanted.emit(navigation, url, isClicked);
    return !navigation.held;
  }

  /** The frame is gone, or will be in a moment. */
  end(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    setImmediate(() => this.closed.emit());
  }

  // — What the host does ——

  load(url: string): void {
    const turn = ++this.lastLoad;
    this.lastWanted = url;
    void this.navigate(url).then(error => {
      if (!error || this.destroyed || turn !== this.lastLoad) return;
      this.loadFailed.emit({ code: codeOfNetError(error), description: error.replace('net::', ''), url });
    });
  }

  reload({ ignoreCache = false } = {}): void {
    void (async () => {
      const session = this.document?.session;
      if (ignoreCache && session) {
        await enableNetwork(session);
        await session.send('Network.setCacheDisabled', { cacheDisabled: true });
        const useCache = () => session.send('Network.setCacheDisabled', { cacheDisabled: false });
        this.loaded.once(() => void useCache().catch(() => {}));
      }
      // Loading the same address once more would only jump to its hash.
      await this.evaluate(`${pageRuntime}.reload()`);
    })().catch(() => this.load(this.url));
  }

  focus(): void {
    this.place.focus();
  }

  async evaluate<Value>(expression: string, limitMs = answerLimitMs): Promise<Value> {
    const run = async () => {
      await this.frameId.promise;
      await this.deliveries?.heard();
      if (!this.document || this.destroyed) throw new Error('The page is gone');
      const { session, context } = this.document;
      return evaluate<Value>(session, expression, context);
    };
    return within(run(), limitMs, `Page ${this.id}`);
  }

  async painted(): Promise<void> {
    await this.evaluate(
      'new Promise(done => requestAnimationFrame(() => requestAnimationFrame(() => done())))',
    );
  }

  /** Of the file objects that an expression answers. */
  async pathsOfFiles(expression: string): Promise<string[]> {
    const { session, context } = this.document!;
    const { result } = await session.send<{ result: { objectId: string } }>('Runtime.evaluate', {
      expression,
      uniqueContextId: context,
    });
    const { result: items } = await session.send<{
      result: { name: string; value?: { objectId?: string } }[];
    }>('Runtime.getProperties', { objectId: result.objectId, ownProperties: true });
    const files = items.filter(({ name, value }) => /^\d+$/.test(name) && value?.objectId);
    return Promise.all(
      files.map(async ({ value }) => {
        const { path } = await session.send<{ path: string }>('DOM.getFileInfo', {
          objectId: value!.objectId,
        });
        return path;
      }),
    );
  }

  push(channel: string, ...args: unknown[]): void {
    this.tell({ kind: 'push', channel, args });
  }

  tell(message: HostMessage): void {
    if (this.destroyed || !this.document || !(this.isOwn || message.kind === 'frameRate')) return;
    this.deliveries?.add(message);
  }

  closeAfterUnload(limitMs?: number): void {
    void this.runUnloadHandlers(limitMs).then(() => this.place.remove());
  }

  async runUnloadHandlers(limitMs = unloadLimitMs): Promise<void> {
    if (this.document) await this.evaluate(`globalThis.${pageRuntime}?.leave()`, limitMs).catch(() => {});
  }

  addStyle(css: string): void {
    const add = `document.head.append(Object.assign(document.createElement('style'), { textContent: text }))`;
    void this.evaluate(`(text => { ${add} })(${JSON.stringify(css)})`).catch(() => {});
  }

  setFrameRate(perSecond: number): void {
    this.frameRate = perSecond;
    this.tell({ kind: 'frameRate', perSecond });
  }

  get zoom(): number {
    return this.zoomFactor;
  }

  set zoom(factor: number) {
    this.zoomFactor = factor;
    this.place.setZoom(factor);
  }

  get devToolsOpen(): boolean {
    return this.devTools.isOpen;
  }

  openDevTools(): void {
    this.devTools.open();
  }

  closeDevTools(): void {
    this.devTools.close();
  }

  /** Answers the browser's error, if there is one. */
  private async navigate(url: string): Promise<string | undefined> {
    if (this.place.begin(url)) {
      this.isBeginning = true;
      return undefined;
    }
    try {
      const frameId = await this.frameId.promise;
      const { session } = await this.place.window;
      await this.runUnloadHandlers();
      await this.place.beforeLoad(url);
      const { errorText } = await session.send<{ errorText?: string }>('Page.navigate', { url, frameId });
      return errorText;
    } catch (error) {
      return String(error);
    }
  }
}
