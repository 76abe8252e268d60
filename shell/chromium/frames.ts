import { pageRuntime } from '../messages';
import { Signal } from '../signal';
import type { ConsoleLine, ShellLog } from '../types';
import { Clicks, clickBinding, clickScript, clickWorld } from './clicks';
import type { FetchDispatcher } from './network/fetch';
import { WindowNetwork } from './network/windowNetwork';
import type { FramePage, PageDocument } from './page';
import type { Protocol, Session } from './protocol';
import type { Target } from './target';

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

interface Attached {
  sessionId: string;
  targetInfo: TargetInfo;
}

interface LifecycleEvent {
  frameId: string;
  loaderId: string;
  name: string;
}

interface Context {
  id: number;
  uniqueId: string;
  auxData: { isDefault: boolean; frameId: string };
}

interface CommittedFrame {
  id: string;
  loaderId: string;
  url: string;
  urlFragment?: string;
  unreachableUrl?: string;
}

interface ConsoleCall {
  type: string;
  args: { value?: unknown; description?: string; type: string }[];
  executionContextId: number;
  stackTrace?: { callFrames: { url: string; lineNumber: number }[] };
}

const levels: Record<string, ConsoleLine['level']> = { debug: 0, warning: 2, error: 3, assert: 3 };

/** Follows every frame of every window, and tells the pages what happens in theirs. */
export class Frames {
  readonly windowOpened = new Signal<[target: Target]>();
  /** The user wants to close the window. Until the browser's own question is refused, its page stands still. */
  readonly closeAsked = new Signal<[frameId: string, refuse: () => void]>();
  readonly pageGone = new Signal<[page: FramePage, reason: string, exitCode: number | undefined]>();
  /** A call of the runtime in a document, from whichever frame. */
  readonly told = new Signal<[text: string, frameId: string, document: PageDocument]>();
  readonly clicks = new Clicks();
  private readonly pages = new Map<string, FramePage>();
  /** Pages whose frames are being made by a window's own document, in their order. */
  private readonly awaited = new Map<Session, FramePage[]>();
  private readonly parents = new Map<string, string>();
  private readonly contexts = new Map<Session, Map<number, Context>>();

  constructor(
    private readonly needs: {
      protocol: Protocol;
      fetch: FetchDispatcher;
      /** Runs in every document before its own scripts. */
      script: string;
      binding: string;
      /** Addresses of the folders with the pages of the application and of the shell. */
      ownFolders: string[];
      usesLightTheme: boolean;
      log: ShellLog;
    },
  ) {}

  async start(): Promise<void> {
    const { browser } = this.needs.protocol;
    browser.on<Attached>('Target.attachedToTarget', attached => {
      if (attached.targetInfo.type === 'page') void this.take(attached);
    });
    await browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  assign(frameId: string, page: FramePage): void {
    this.pages.set(frameId, page);
    for (const [session, contexts] of this.contexts)
      for (const context of contexts.values())
        if (context.auxData.frameId === frameId) this.enter(session, context);
    page.attach(frameId);
  }

  /** The next frame that the window's own document makes is the page's. */
  assignNext(window: Session, page: FramePage): void {
    this.awaited.set(window, [...(this.awaited.get(window) ?? []), page]);
  }

  /** The page that a frame belongs to, also when it lies deeper in that page. */
  pageAround(frameId: string): FramePage | undefined {
    for (let id: string | undefined = frameId; id; id = this.parents.get(id)) {
      const page = this.pages.get(id);
      if (page) return page;
    }
    return undefined;
  }

  pageOf(frameId: string): FramePage | undefined {
    return this.pages.get(frameId);
  }

  /** With all frames inside it: when a window closes, the browser tells only of its outermost frame. */
  private forget(frameId: string): void {
    this.parents.delete(frameId);
    this.pages.delete(frameId);
    for (const [child, parent] of this.parents) if (parent === frameId) this.forget(child);
  }

  private enter(session: Session, { uniqueId, auxData: { isDefault, frameId } }: Context): void {
    if (isDefault) this.pages.get(frameId)?.enter({ session, context: uniqueId });
  }

  /**
   * Before it closes a window the browser asks only pages that somebody has used. Own pages always want to be asked;
   * any other could do with a click that nobody made whatever it likes.
   */
  private lendClick(session: Session, { targetId: frameId, url }: TargetInfo): void {
    let address = url;
    session.on<{ frame: CommittedFrame }>('Page.frameNavigated', ({ frame }) => {
      if (frame.id === frameId) address = frame.url;
    });
    onLoad(session, frameId, () => {
      if (!this.needs.ownFolders.some(folder => address.startsWith(folder))) return;
      const contexts = [...(this.contexts.get(session)?.values() ?? [])];
      const own = contexts.find(({ auxData }) => auxData.isDefault && auxData.frameId === frameId);
      const click = { expression: '0', uniqueContextId: own?.uniqueId, userGesture: true };
      if (own) void session.send('Runtime.evaluate', click).catch(() => {}); // the page is gone
    });
  }

  private async take({ sessionId, targetInfo }: Attached): Promise<void> {
    const { browser } = this.needs.protocol;
    const session = this.needs.protocol.session(sessionId);
    const loaded = new Promise<void>(resolve => onLoad(session, targetInfo.targetId, resolve));
    const network = new WindowNetwork(frameId => this.parents.has(this.parents.get(frameId) ?? ''));
    const target = { id: targetInfo.targetId, url: targetInfo.url, session, browser, network, loaded };
    session.detached.on(() => this.forget(target.id));
    this.lendClick(session, targetInfo);
    await this.prepare(session, network);
    this.windowOpened.emit(target);
  }

  /**
   * Must send everything in one go: the document starts with the last command. On a busy machine it overtakes the
   * others, so they have to do for a document that is there already, too.
   */
  private async prepare(session: Session, network: WindowNetwork): Promise<void> {
    this.follow(session, network);
    const { fetch, script, binding, usesLightTheme, log } = this.needs;
    const features = usesLightTheme ? [{ name: 'prefers-color-scheme', value: 'light' }] : [];
    const autoAttach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    try {
      await Promise.all([
        session.send('Page.enable'),
        session.send('Runtime.enable'),
        session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
        session.send('Runtime.addBinding', { name: binding }),
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: script, runImmediately: true }),
        session.send('Runtime.addBinding', { name: clickBinding, executionContextName: clickWorld }),
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: clickScript, worldName: clickWorld }),
        // Workers wait like frames, whether they are in the filter or not, and somebody has to let them go.
        session.send('Target.setAutoAttach', {
          ...autoAttach,
          filter: [{ type: 'iframe' }, { type: 'worker' }],
        }),
        session.send('Emulation.setEmulatedMedia', { features }),
        fetch.attach(session),
        network.attach(session),
        session.send('Runtime.runIfWaitingForDebugger'),
      ]);
    } catch (error) {
      log.warn('[shell] a page went away while it opened:', error);
    }
  }

  private follow(session: Session, network: WindowNetwork): void {
    const contexts = new Map<number, Context>();
    this.contexts.set(session, contexts);
    session.detached.on(() => {
      this.contexts.delete(session);
      this.awaited.delete(session);
    });

    session.on<Attached>('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const target = this.needs.protocol.session(sessionId);
      if (targetInfo.type === 'iframe') {
        void this.prepare(target, network);
        const forget = { expression: `globalThis.${pageRuntime}?.forgetAddress?.()` };
        target.detached.on(() => void session.send('Runtime.evaluate', forget).catch(() => {})); // with its page
      }
      // It has ended already, or so has its page.
      else target.send('Runtime.runIfWaitingForDebugger').catch(() => {});
    });
    session.on<{ frameId: string; parentFrameId: string }>(
      'Page.frameAttached',
      ({ frameId, parentFrameId }) => {
        this.parents.set(frameId, parentFrameId);
        const page = this.parents.has(parentFrameId) ? undefined : this.awaited.get(session)?.shift();
        if (page) this.assign(frameId, page);
      },
    );
    session.on<{ frameId: string; reason: string }>('Page.frameDetached', ({ frameId, reason }) => {
      if (reason !== 'remove') return;
      this.forget(frameId);
    });
    session.on<{ frame: CommittedFrame }>('Page.frameNavigated', ({ frame }) => {
      const page = this.pages.get(frame.id);
      // The browser's own page about a failure; `load` tells of it.
      if (frame.unreachableUrl) {
        page?.fail(frame.unreachableUrl);
        this.pages.get(this.parents.get(frame.id) ?? '')?.frameFailed.emit();
      } else page?.commit(frame.url + (frame.urlFragment ?? ''), frame.loaderId);
    });
    session.on<{ frameId: string; url: string }>('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const page = this.pages.get(frameId);
      if (page) page.url = url;
    });
    session.on<LifecycleEvent>('Page.lifecycleEvent', event => {
      this.pages.get(event.frameId)?.progress(event.loaderId, event.name);
    });
    session.on<{ context: Context }>('Runtime.executionContextCreated', ({ context }) => {
      contexts.set(context.id, context);
      this.enter(session, context);
    });
    session.on<{ executionContextId: number }>(
      'Runtime.executionContextDestroyed',
      ({ executionContextId }) => {
        contexts.delete(executionContextId);
      },
    );
    session.on('Runtime.executionContextsCleared', () => contexts.clear());
    session.on<{ name: string; payload: string; executionContextId: number }>(
      'Runtime.bindingCalled',
      ({ name, payload, executionContextId }) => {
        const context = contexts.get(executionContextId);
        if (!context) return;
        const { frameId } = context.auxData;
        if (name === this.needs.binding)
          this.told.emit(payload, frameId, { session, context: context.uniqueId });
        else if (name === clickBinding) this.clicks.take(frameId);
      },
    );
    session.on<ConsoleCall>('Runtime.consoleAPICalled', call => {
      const frameId = contexts.get(call.executionContextId)?.auxData.frameId;
      if (frameId) this.pageAround(frameId)?.console.emit(toLine(call));
    });
    const navigating = new Set<string>();
    session.on<{ frameId: string }>('Page.frameStartedNavigating', ({ frameId }) => navigating.add(frameId));
    session.on<{ frameId: string }>('Page.frameStoppedLoading', ({ frameId }) => navigating.delete(frameId));
    session.on<{ type: string; frameId: string }>('Page.javascriptDialogOpening', ({ type, frameId }) => {
      if (type !== 'beforeunload') return;
      // The mouse's back button, for one, asks the same question as the window's close button.
      const accept = navigating.has(frameId);
      const answer = () => void session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
      if (accept) answer();
      else this.closeAsked.emit(frameId, answer);
    });
    session.on('Inspector.targetCrashed', () => {
      contexts.clear();
      this.awaited.delete(session);
      for (const page of this.pages.values()) {
        if (!page.isIn(session)) continue;
        page.loseDocument();
        this.pageGone.emit(page, 'crashed', undefined);
      }
    });
  }
}

/** Tells also of a load that was over before anybody listened. */
function onLoad(session: Session, frameId: string, hear: () => void): void {
  session.on<LifecycleEvent>('Page.lifecycleEvent', event => {
    if (event.frameId === frameId && event.name === 'load') hear();
  });
}

function toLine({ type, args, stackTrace }: ConsoleCall): ConsoleLine {
  const place = stackTrace?.callFrames[0];
  return {
    level: levels[type] ?? 1,
    message: args.map(textOf).join(' '),
    source: place?.url ?? '',
    line: (place?.lineNumber ?? -1) + 1,
  };
}

function textOf({ value, description, type }: ConsoleCall['args'][number]): string {
  if (typeof value === 'object' && value !== null) return JSON.stringify(value);
  return String(value ?? description ?? type);
}
