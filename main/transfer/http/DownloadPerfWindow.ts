export type Route = 'keepalive' | 'pagehost';

const kinds = ['headerWait', 'create', 'firstByte'] as const;
type Kind = (typeof kinds)[number];

const mostSamples = 4096;

const emptyWindow = () => ({
  since: performance.now(),
  samples: { headerWait: [], create: [], firstByte: [] } as Record<Kind, number[]>,
  requests: { keepalive: 0, pagehost: 0 } as Record<Route, number>,
  fallbacks: 0,
  timeouts: 0,
  closes: 0,
  bytes: 0,
  maxInflight: 0,
});

/** Sums up how requests fare, in one line for each stretch of time in which something happened. */
export class DownloadPerfWindow {
  private window = emptyWindow();

  constructor(private readonly windowMs: number) {}

  record(kind: Kind, milliseconds: number): void {
    const samples = this.window.samples[kind];
    if (samples.length < mostSamples) samples.push(milliseconds);
  }

  countRequest(route: Route): void {
    this.window.requests[route]++;
  }

  countFallback(): void {
    this.window.fallbacks++;
  }

  countTimeout(): void {
    this.window.timeouts++;
  }

  countClose(): void {
    this.window.closes++;
  }

  addBytes(count: number): void {
    this.window.bytes += count;
  }

  noteInflight(count: number): void {
    this.window.maxInflight = Math.max(this.window.maxInflight, count);
  }

  /** Nothing before the time is over, and nothing of a quiet time. */
  takeSummary(): string | undefined {
    const elapsed = performance.now() - this.window.since;
    if (elapsed < this.windowMs) return undefined;
    const { samples, requests, fallbacks, timeouts, closes, bytes, maxInflight } = this.window;
    this.window = emptyWindow();
    const timings = kinds.filter(kind => samples[kind].length);
    const counts = [requests.keepalive, requests.pagehost, bytes, closes, timings.length];
    if (counts.every(count => count === 0)) return undefined;
    return [
      `[download-perf] window=${(elapsed / 1000).toFixed(1)}s`,
      `req=keepalive:${requests.keepalive}/pagehost:${requests.pagehost}`,
      `fallback=${fallbacks} timeout=${timeouts} close=${closes} inflightMax=${maxInflight}`,
      `throughput=${formatRate((bytes / elapsed) * 1000)}`,
      ...timings.map(kind => `${kind}${formatTimes(samples[kind])}`),
    ].join(' ');
  }
}

function formatTimes(samples: number[]): string {
  const sorted = samples.toSorted((a, b) => a - b);
  const at = (share: number) => percentileOf(sorted, share);
  return `(n=${sorted.length} p50/p95/max)=${at(0.5)}/${at(0.95)}/${at(1)}ms`;
}

/** By nearest rank. */
const percentileOf = (sorted: number[], share: number): number =>
  Math.round(sorted[Math.max(0, Math.ceil(share * sorted.length) - 1)]!);

function formatRate(bytesPerSecond: number): string {
  if (bytesPerSecond >= 1024 ** 2) return `${(bytesPerSecond / 1024 ** 2).toFixed(2)}MB/s`;
  if (bytesPerSecond >= 1024) return `${(bytesPerSecond / 1024).toFixed(1)}KB/s`;
  return `${Math.round(bytesPerSecond)}B/s`;
}
