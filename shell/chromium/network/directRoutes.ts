/** So long it counts how the way to a server was found. */
const keptMs = 60_000;

/** Knows the servers that the host reaches by itself, without a proxy. */
export class DirectRoutes {
  private readonly known = new Map<string, { isOpen: Promise<boolean>; until: number }>();

  constructor(private readonly resolveProxy: (url: string) => Promise<string>) {}

  isOpen(url: string): Promise<boolean> {
    const { origin } = new URL(url);
    const route = this.known.get(origin);
    if (route && route.until > Date.now()) return route.isOpen;
    const asked = this.resolveProxy(url).then(
      proxy => proxy === 'DIRECT',
      () => false, // only the browser knows
    );
    this.keep(origin, asked);
    return asked;
  }

  /** No proxy is known, but nothing gets through either. */
  close(url: string): void {
    this.keep(new URL(url).origin, Promise.resolve(false));
  }

  forget(): void {
    this.known.clear();
  }

  private keep(origin: string, isOpen: Promise<boolean>): void {
    this.known.set(origin, { isOpen, until: Date.now() + keptMs });
  }
}
