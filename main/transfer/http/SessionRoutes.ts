import type { Route } from './DownloadPerfWindow';

/** So long it counts how the way to a server was found. */
const keptMs = 60_000;

/** Knows which servers are reached without a proxy. */
export class SessionRoutes {
  private readonly known = new Map<string, { route: Promise<Route>; until: number }>();
  /** The host's own connections don't trust them. */
  private readonly pageHostOnly = new Set<string>();

  constructor(private readonly resolveProxy: (url: string) => Promise<string>) {}

  async routeOf(url: string): Promise<Route> {
    if (!URL.canParse(url)) return 'pagehost';
    const { origin } = new URL(url);
    if (this.pageHostOnly.has(origin)) return 'pagehost';
    const now = performance.now();
    const known = this.known.get(origin);
    if (known && known.until > now) return known.route;
    const route = this.resolveProxy(url).then(proxy => (proxy === 'DIRECT' ? 'keepalive' : 'pagehost'));
    this.known.set(origin, { route, until: now + keptMs });
    return route;
  }

  keepToPageHost(url: string): void {
    this.pageHostOnly.add(new URL(url).origin);
  }

  forget(): void {
    this.known.clear();
  }
}
