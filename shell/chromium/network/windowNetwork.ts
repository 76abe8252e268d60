import type { Stop } from '../../signal';
import type { NavigationWatcher } from '../../types';
import type { Session } from '../protocol';

interface RequestSent {
  requestId: string;
  frameId: string;
  request: { url: string };
  type?: string;
  redirectResponse?: object;
  redirectHasExtraInfo?: boolean;
}

interface ResponseHead {
  requestId: string;
  headers: Record<string, string>;
  statusCode: number;
}

/**
 * Tells of the navigations of one window, without holding up any as the Fetch domain would. Each frame of another site
 * is a session of its own, and a request can begin in one and end in another.
 */
export class WindowNetwork {
  private readonly watchers = new Set<NavigationWatcher>();
  private readonly sessions = new Set<Session>();
  /** By request, the addresses whose answers are still to come: a redirect adds one. */
  private readonly awaited = new Map<string, { url: string; isInner: boolean }[]>();

  constructor(private readonly isInner: (frameId: string) => boolean = () => false) {}

  async attach(session: Session): Promise<void> {
    this.sessions.add(session);
    session.detached.on(() => this.sessions.delete(session));
    session.on<RequestSent>('Network.requestWillBeSent', event => this.takeRequest(event));
    // The headers of the ordinary response event come without the cookies.
    session.on<ResponseHead>('Network.responseReceivedExtraInfo', head => this.takeResponse(head));
    session.on<{ requestId: string; hasExtraInfo: boolean }>('Network.responseReceived', event => {
      if (!event.hasExtraInfo) this.awaited.delete(event.requestId);
    });
    session.on<{ requestId: string }>('Network.loadingFailed', ({ requestId }) => {
      this.awaited.delete(requestId);
    });
    if (this.watchers.size) await enableNetwork(session);
  }

  watch(watcher: NavigationWatcher): Stop {
    if (!this.watchers.size) for (const session of this.sessions) enableNetwork(session).catch(() => {});
    this.watchers.add(watcher);
    return () => {
      if (!this.watchers.delete(watcher) || this.watchers.size) return;
      this.awaited.clear();
      for (const session of this.sessions) session.send('Network.disable').catch(() => {});
    };
  }

  private takeRequest(event: RequestSent): void {
    if (event.type !== 'Document') return;
    const { requestId, frameId, request, redirectResponse, redirectHasExtraInfo } = event;
    const awaited = this.awaited.get(requestId) ?? [];
    if (redirectResponse && !redirectHasExtraInfo) awaited.shift();
    this.awaited.set(requestId, [...awaited, { url: request.url, isInner: this.isInner(frameId) }]);
    for (const watcher of this.watchers) watcher.onRequest(request.url);
  }

  private takeResponse({ requestId, headers, statusCode }: ResponseHead): void {
    const [answered, ...others] = this.awaited.get(requestId) ?? [];
    if (others.length) this.awaited.set(requestId, others);
    else this.awaited.delete(requestId);
    const cookies = Object.entries(headers).find(([name]) => name.toLowerCase() === 'set-cookie')?.[1];
    if (!answered) return;
    const { url, isInner } = answered;
    for (const watcher of this.watchers)
      watcher.onResponse(url, cookies?.split('\n') ?? [], statusCode, isInner);
  }
}

/** Nobody asks for the bodies, so the browser needn't keep them. */
export const enableNetwork = (session: Session) =>
  session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 });
