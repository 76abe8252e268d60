import type { Holdable, Signal, Stop } from './signal';

/**
 * What a desktop must offer. Everything else of the host speaks only to this interface; that a browser draws the
 * windows is known in this folder alone.
 *
 * Objects exist, and count as open, from the call that makes them; commands to them are carried out in order as
 * soon as they can be. State (`bounds`, `visible`, `url` …) is read at once, from what was last known.
 */
export interface Shell {
  readonly app: ShellApp;
  readonly windows: ShellWindows;
  readonly session: ShellSession;
  readonly dialogs: ShellDialogs;
  readonly menus: ShellMenus;
  readonly desktop: ShellDesktop;
  readonly system: ShellSystem;
}

export interface ShellOptions {
  name: string;
  version: string;
  /** The client's own data; everything that the shell keeps lies in a subfolder. */
  userData: string;
  /** Only documents in this folder get the page script, and only their calls are heard. */
  pagesFolder: string;
  /** The script that runs in own pages before their scripts. It finds a `PageTransport` named `transport`. */
  pageScript: string;
  /** Plain data that own pages find under these global names. */
  pageGlobals?: Record<string, unknown>;
  /** The built files of `shell/page` and the extension. */
  shellPages: string;
  /** The program with its arguments by which the desktop starts the client, for a link or at login. */
  startCommand: string[];
  /** A picture file for the desktop's menu. */
  icon?: string;
  /** Windows are not drawn on a display. */
  headless: boolean;
  /** Of what the shell draws itself; asked anew for each dialog. */
  language(): 'zh-CN' | 'en-US';
  theme(): 'light' | 'dark';
  /** A port for outside tools; none when absent. */
  debuggingPort?: number;
  /** Where what cannot be told by an answer or an event is written. */
  log: ShellLog;
}

export interface ShellLog {
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

// — Application ————————————————————————————————————————————————————————————————————————————————————————————————

export type FolderName = 'userData' | 'appData' | 'temp' | 'downloads' | 'home';

export interface ShellApp {
  readonly name: string;
  readonly version: string;
  /** Names and versions of the desktop shell, its script runtime and its browser engine, in this order. */
  componentVersions(): { name: string; version: string }[];
  whenReady(): Promise<void>;
  /** Parts that the system draws are light, whatever the system's theme. */
  useLightSystemTheme(): void;
  folder(name: FolderName): string;
  /** Before the engine starts; a switch given twice is joined with a comma. */
  appendSwitch(name: string, value?: string): void;
  /**
   * Takes the lock, and lets the windows' engine start in the background. Until the lock is asked for, too, later
   * launches wait.
   */
  startBrowser(): Promise<void>;
  /** False when another instance holds the lock; that one hears of this launch. Starts the engine, if nobody has. */
  takeSingleInstanceLock(): Promise<boolean>;
  /** The windows' engine doesn't start: this launch leads to nothing, and the listener ends it. */
  readonly startFailed: Signal<[error: unknown]>;
  /** The arguments of a later launch. */
  readonly secondLaunch: Signal<[args: string[]]>;

  /** Serves the calls that own pages make. */
  serveCalls(calls: PageCalls): void;
  /** Every page that is alive: of windows and of views. */
  pages(): ShellPage[];
  readonly pageCreated: Signal<[page: ShellPage]>;
  /** A page's process has died. The page is loaded anew, unless that happens again and again. */
  readonly pageGone: Signal<[page: ShellPage, reason: string, exitCode: number | undefined]>;
  /** Once for each process, whatever pages it had, with its exit code. */
  readonly pageProcessGone: Signal<[reason: string, exitCode: number]>;
  readonly childProcessGone: Signal<[kind: string, reason: string, exitCode: number | undefined]>;

  /** Asks for the end; a listener of `quitRequested` can hold it. */
  quit(): void;
  /** Ends the process at once. */
  exit(code: number): never;
  /** Starts the client anew after this one has ended. */
  relaunch(): void;
  /** Somebody logs out of the desktop: it grants a quit only a few seconds. */
  readonly sessionIsEnding: boolean;
  readonly quitRequested: Signal<[request: Holdable]>;
  /** After every window has closed on a quit, before the process ends. */
  readonly willQuit: Signal;
  /** Whatever pop-ups there are. */
  readonly allWindowsClosed: Signal;
  /** The application was called again while it runs (the dock of macOS). */
  readonly activated: Signal;

  /** Makes this client the system's handler of `<scheme>://` addresses, and puts it in the desktop's menu. */
  registerUrlScheme(scheme: string): Promise<void>;
  /** An address that the system hands over by an event, not by arguments. */
  readonly addressOpened: Signal<[address: string]>;
  startsAtLogin(): Promise<boolean>;
  setStartsAtLogin(starts: boolean): Promise<void>;
  setDockBadge(text: string): void;
}

/** The host's end of the pages' calls. Arguments and answers are plain data. */
export interface PageCalls {
  request(page: ShellPage, channel: string, args: unknown[]): Promise<unknown>;
  send(page: ShellPage, channel: string, args: unknown[]): void;
  /** The page's thread stands still until this returns: it must never wait for a page. */
  sync(page: ShellPage, channel: string, args: unknown[]): unknown;
}

// — Windows ————————————————————————————————————————————————————————————————————————————————————————————————————

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rectangle extends Point, Size {}

export interface WindowOptions extends Size {
  /** Placed by the system when absent. */
  position?: Point;
  minimum?: Size;
  title: string;
  /** Path of a PNG file. */
  icon?: string;
  background: string;
  resizable?: boolean;
  minimizable?: boolean;
  maximizable?: boolean;
  fullScreenable?: boolean;
  /**
   * - own: the window shows one of the application's pages, with the page script
   * - outside: it shows any other page, without the script
   * - frame: it has no page of its own; views fill it
   */
  content: 'own' | 'outside' | 'frame';
  /** A pop-up lies above other windows on every workspace, has no frame and never takes the focus. */
  popup?: boolean;
}

export interface ShellWindows {
  /** A new window, hidden until `show`. */
  create(options: WindowOptions): ShellWindow;
  all(): ShellWindow[];
  focused(): ShellWindow | null;
  /** The window in which a page is shown, as its own page or in a view. */
  of(page: ShellPage): ShellWindow | null;
  /** Somebody shows a window, of whatever kind. */
  readonly shown: Signal<[window: ShellWindow]>;
}

export interface ShellWindow {
  readonly id: number;
  readonly destroyed: boolean;
  readonly visible: boolean;
  readonly minimized: boolean;
  readonly maximized: boolean;
  readonly fullScreen: boolean;
  readonly focused: boolean;
  readonly bounds: Rectangle;
  readonly content: WindowOptions['content'];
  /** The room inside the window's frame. */
  readonly contentSize: Size;
  /** The window's own page; null in a frame. */
  readonly page: ShellPage | null;
  /** The views of a frame, the lowest first. */
  readonly views: readonly ShellView[];

  /** Adds a view to a frame, above or below the others. It fills the content until it gets bounds. */
  addView(options: ViewOptions): ShellView;

  show(): void;
  /** Without taking the focus from another window. */
  showInactive(): void;
  hide(): void;
  focus(): void;
  moveToTop(): void;
  /** What was selected here last can no longer be pasted elsewhere with the middle button. */
  forgetSelection(): void;
  minimize(): void;
  maximize(): void;
  unmaximize(): void;
  /** From minimised to what it was before. */
  restore(): void;
  setFullScreen(fullScreen: boolean): void;
  setBounds(bounds: Partial<Rectangle>): void;
  setResizable(resizable: boolean): void;
  setTitle(title: string): void;
  /** Its pages get no clicks and no keys until each answer has been called. */
  blockInput(): Stop;
  /**
   * Cuts a pop-up to these rectangles of its content, with round corners; clicks beside them reach what lies beneath.
   * None hides it.
   */
  setShape(rectangles: Rectangle[], radius?: number): void;
  /** Closes another window as soon as this one, which is being shown, has drawn in its place. */
  replace(previous: ShellWindow): void;
  /** Asks `closeRequested` first, as the window's close button does. */
  close(): void;
  /** Closes without asking. */
  destroy(): void;
  /**
   * Hears of every document that the window's pages and the frames in them ask for, and of nothing that a document
   * only holds, such as pictures. None waits for the watcher.
   */
  watchNavigations(watcher: NavigationWatcher): Stop;

  /** The first page is painted and the window can be shown without flashing. */
  readonly readyToShow: Signal;
  readonly closeRequested: Signal<[request: Holdable]>;
  /** On a later turn than the call that closed it. */
  readonly closed: Signal;
  readonly resized: Signal;
  readonly moved: Signal;
  readonly focusChanged: Signal<[focused: boolean]>;
  readonly minimizedChanged: Signal<[minimized: boolean]>;
  readonly maximizedChanged: Signal<[maximized: boolean]>;
  readonly fullScreenChanged: Signal<[fullScreen: boolean]>;
}

export interface NavigationWatcher {
  /** Each step of a redirect is a request. */
  onRequest(url: string): void;
  /** With the values of its Set-Cookie headers and its status. `isInner`: it is for a frame in a frame of the page. */
  onResponse(url: string, setCookies: string[], status: number, isInner: boolean): void;
}

export interface ViewOptions {
  /** As in `WindowOptions`. */
  content: 'own' | 'outside';
  place: 'top' | 'bottom';
}

export interface ShellView {
  readonly page: ShellPage;
  readonly visible: boolean;
  /** In the window's content; null while the view follows the content's size. */
  readonly bounds: Rectangle | null;
  setBounds(bounds: Rectangle | null): void;
  /** A hidden view keeps its page and its scroll position. */
  setVisible(visible: boolean): void;
  /** Above all other views of its window. */
  raise(): void;
  /** Takes the view out of its window and closes its page without asking it. */
  remove(): void;
}

// — Pages ——————————————————————————————————————————————————————————————————————————————————————————————————————

export interface ShellPage {
  readonly id: number;
  readonly destroyed: boolean;
  /** The address shown; empty before the first load. */
  readonly url: string;

  load(url: string): void;
  reload(options?: { ignoreCache?: boolean }): void;
  focus(): void;
  /** Runs an expression in the page and answers its value (awaited, plain data). Fails after the limit. */
  evaluate<Value>(expression: string, limitMs?: number): Promise<Value>;
  /** Ends after the next two animation frames: what was there is painted. */
  painted(): Promise<void>;
  /** To the listeners of the page's bridge; dropped when the page is gone. */
  push(channel: string, ...args: unknown[]): void;
  /** Runs the page's unload handlers in the living page, where its bridge still answers, then closes it. */
  closeAfterUnload(limitMs?: number): void;
  addStyle(css: string): void;
  /** At most so many frames a second. */
  setFrameRate(perSecond: number): void;
  zoom: number;
  readonly devToolsOpen: boolean;
  openDevTools(): void;
  closeDevTools(): void;

  /** The page has committed a new document of its main frame. */
  readonly navigated: Signal<[url: string]>;
  readonly documentReady: Signal;
  readonly loaded: Signal;
  readonly loadFailed: Signal<[failure: LoadFailure]>;
  /** A frame that the page itself made shows the browser's words about a failure; the page can't see that. */
  readonly frameFailed: Signal;
  /**
   * The page itself wants to show another document (not `load`, not a change of the hash). Held, it stays where it
   * is. Pages that nobody listens to go where they like. A foreign page wants to go without a click, too.
   */
  readonly navigationWanted: Signal<[navigation: Holdable, url: string, isClicked: boolean]>;
  /** The page wants to open a window. It never gets one. From a foreign page this comes only after a click. */
  readonly windowWanted: Signal<[url: string]>;
  /** Only of own pages. */
  readonly keyDown: Signal<[key: KeyPress]>;
  /** It has told or asked the host something, so it doesn't hang. Only of own pages. */
  readonly heard: Signal;
  readonly console: Signal<[line: ConsoleLine]>;
  readonly closed: Signal;
}

export interface LoadFailure {
  code: number;
  description: string;
  url: string;
}

export interface KeyPress {
  /** As in the DOM's `KeyboardEvent.key`. */
  key: string;
  shift: boolean;
  control: boolean;
  alt: boolean;
  meta: boolean;
}

export interface ConsoleLine {
  /** 0 debug, 1 info, 2 warning, 3 error. */
  level: 0 | 1 | 2 | 3;
  message: string;
  source: string;
  line: number;
}

// — Network session ————————————————————————————————————————————————————————————————————————————————————————————

/** Names in lower case. */
export type Headers = Record<string, string>;

export interface WebRequest {
  url: string;
  /** What the page has written behind the address, from its "#" on. Servers never see it. */
  fragment: string;
  method: string;
  headers: Headers;
}

export interface WebResponse {
  request: WebRequest;
  status: number;
  headers: Headers;
  /** Fetches the whole body; the page waits for it. */
  body(): Promise<Uint8Array>;
}

export interface WebAnswer {
  status: number;
  headers: Headers;
  body: Uint8Array;
}

/** Hooks stack: each sees what those before it made. */
export interface SessionHook {
  /** Only addresses for which this is true are slowed down by the hook. A pattern may hold "*". */
  addresses: string[];
  /** Answers the request in place of the network. */
  answer?(request: WebRequest): Promise<WebAnswer | undefined>;
  /** Headers to set on the way out. */
  requestHeaders?(request: WebRequest): Headers | undefined;
  /** Headers that replace the response's. */
  responseHeaders?(response: WebResponse): Headers | undefined | Promise<Headers | undefined>;
}

export interface Cookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite?: 'Strict' | 'Lax' | 'None';
  /** In seconds since 1970; a session cookie has none. */
  expires?: number;
}

export type ProxyRule =
  | { kind: 'system' }
  | { kind: 'direct' }
  | { kind: 'fixed'; scheme: 'http' | 'https' | 'socks4' | 'socks5'; host: string; port: number };

export interface SessionRequest {
  url: string;
  method: string;
  headers: Headers;
  /**
   * The whole Cookie header; the stored cookies are not added to it. The signal ends the wait for it as well. With null
   * there is none, and no cookie of the answer is kept.
   */
  cookie: string | null | Promise<string>;
  body?: string | Uint8Array;
  signal?: AbortSignal;
  /** It must not arrive twice. So it gets no idle connection: when one closes, nobody knows whether it arrived. */
  isOnce?: boolean;
  /** The server needn't know whose browser this is. So the request can go before the browser is ready. */
  isAnonymous?: boolean;
  /** Of the answer only the head counts. The body is empty then, and nobody waits for the rest of it. */
  onlyHead?: boolean;
  /** Of a longer body only so many bytes come, and nobody waits for the rest of it. */
  mostBytes?: number;
  /** Judges each redirect before it is followed, and may give it another Cookie header. */
  redirect?(url: string): Promise<{ cookie: string } | 'refuse'>;
}

export interface SessionResponse {
  url: string;
  status: number;
  headers: Headers;
  body: Uint8Array;
}

/** A download of which only the length matters. */
export interface CountedRequest extends Pick<SessionRequest, 'url' | 'headers' | 'cookie' | 'signal'> {
  /** Where redirects have led. */
  onHead?(status: number, headers: Headers): void;
  /** So many more bytes have come. */
  onBytes?(count: number): void;
}

export interface ShellSession {
  hook(hook: SessionHook): Stop;
  /** Sends a request by the quickest way that the session's proxy allows. Reply cookies land in the store. */
  request(request: SessionRequest): Promise<SessionResponse>;
  /**
   * Gets an address over the browser, past its cache, and drops what comes. Where nothing comes, it fails with the
   * browser's name for the reason, such as "net::ERR_CONNECTION_REFUSED".
   */
  count(request: CountedRequest): Promise<void>;
  cookiesFor(url: string): Promise<Cookie[]>;
  setCookie(cookie: Cookie): Promise<void>;
  clearCookies(): Promise<void>;
  /** What the browser keeps of answers. */
  clearCache(): Promise<void>;
  /** What own pages keep in their local storage. */
  clearLocalStorage(): Promise<void>;
  setProxy(proxy: ProxyRule): Promise<void>;
  /** Asked when a proxy wants a login; nothing refuses it. */
  answerProxyLogin(answer: (proxy: { host: string; port: number }) => ProxyLogin | undefined): void;
  /** Which proxy an address would take, as "DIRECT" or "PROXY host:port". Fails where only the browser knows. */
  resolveProxy(url: string): Promise<string>;
  /** Asks the browser where only it knows, by a request to the address. It may name several, divided by ";". */
  findProxy(url: string): Promise<string>;
}

export interface ProxyLogin {
  username: string;
  password: string;
}

// — Dialogs, menus, tray ———————————————————————————————————————————————————————————————————————————————————————

export interface FileFilter {
  name: string;
  /** Without the dot; "*" for every file. */
  extensions: string[];
}

export interface SaveOptions {
  title?: string;
  /** A file name, or a whole path. */
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface OpenOptions {
  wanted: 'file' | 'files' | 'foldersToUpload' | 'folderToSaveIn';
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface MessageOptions {
  type: 'info' | 'warning' | 'error' | 'question';
  title?: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** The button that Enter presses. */
  defaultButton?: number;
  /** What Escape and the close button answer. */
  cancelButton?: number;
}

/** A dialog with a parent belongs to that window; without one it stands alone. */
export interface ShellDialogs {
  /** The chosen path, or null when cancelled. */
  save(options: SaveOptions, parent?: ShellWindow): Promise<string | null>;
  /** The chosen paths, or none when cancelled. */
  open(options: OpenOptions, parent?: ShellWindow): Promise<string[]>;
  /** The index of the pressed button. */
  message(options: MessageOptions, parent?: ShellWindow): Promise<number>;
}

/** What the system itself does on a menu item. */
export type MenuRole =
  | 'about'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide'
  | 'quit'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'close';

export type MenuItem =
  | { kind: 'separator' }
  | { kind: 'submenu'; label: string; items: MenuItem[] }
  | { kind: 'role'; role: MenuRole; label: string }
  | {
      kind: 'action';
      label: string;
      enabled?: boolean;
      /** Such as "CommandOrControl+Shift+R". */
      key?: string;
      click(): void;
    };

export interface TrayOptions {
  /** Path of a PNG file, or of an ICO file that holds one. */
  icon: string;
  tooltip: string;
  menu: MenuItem[];
}

export interface ShellTray {
  readonly clicked: Signal;
  readonly doubleClicked: Signal;
  readonly rightClicked: Signal;
  setIcon(path: string): void;
  setTooltip(tooltip: string): void;
  setMenu(menu: MenuItem[]): void;
  popUpMenu(): void;
  destroy(): void;
}

export interface ShellMenus {
  /** The application's menu; where none is drawn, its keys work all the same. */
  setApplicationMenu(menu: MenuItem[]): void;
  createTray(options: TrayOptions): ShellTray;
  /** Whether this desktop shows tray icons now. */
  hasTray(): Promise<boolean>;
}

// — Desktop and system —————————————————————————————————————————————————————————————————————————————————————————

export type OpenProblem = 'no-file' | 'no-program';

export interface ShellDesktop {
  /** Hands a web address to the system browser. The caller judges the scheme. */
  openExternal(url: string): Promise<void>;
  /** Opens a file with the application that the user has for it. Answers what is in the way, if anything. */
  openPath(path: string): Promise<OpenProblem | undefined>;
  showItemInFolder(path: string): void;
  trash(path: string): Promise<void>;
  readClipboardText(): Promise<string>;
  writeClipboardText(text: string): Promise<void>;
}

export interface ShellSystem {
  readonly suspending: Signal;
  readonly resumed: Signal;
  /** The system doesn't suspend until the answer is called. */
  blockSuspension(reason: string): Stop;
  /** The primary display without the system's bars. */
  workArea(): Promise<Rectangle>;
  pointer(): Promise<Point>;
  /** What the network stack believes. */
  readonly online: boolean;
  /** The proxy that is set for an address, as "DIRECT" or "PROXY host:port". Fails where only the browser knows. */
  proxyFor(url: string): Promise<string>;
}
