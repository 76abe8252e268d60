import type { TransferPerfReport } from '../../common/transferPerf';

type Direction = 'download' | 'upload';

interface Samples {
  metrics: { name: string; ms: number }[];
  counts: Map<string, number>;
}

interface ReporterOptions {
  send(reports: TransferPerfReport[]): void;
  flushIntervalMs?: number;
  maxBufferedSamples?: number;
}

/** Collects how long the steps of transfers take, and tells the host of many at once. */
export class TransferPerfReporter {
  private samples = new Map<Direction, Samples>();
  private pending = 0;
  private timer?: ReturnType<typeof setTimeout>;
  private isDisposed = false;

  constructor(private readonly options: ReporterOptions) {}

  record(direction: Direction, name: string, ms: number): void {
    if (!Number.isFinite(ms)) return;
    this.take(direction, ({ metrics }) => metrics.push({ name, ms: Math.max(0, Math.round(ms)) }));
  }

  count(direction: Direction, name: string, amount = 1): void {
    if (!(amount > 0 && Number.isFinite(amount))) return;
    this.take(direction, ({ counts }) => counts.set(name, (counts.get(name) ?? 0) + amount));
  }

  flush(): void {
    const reports = [...this.samples].map(([direction, { metrics, counts }]) => ({
      direction,
      ...(metrics.length && { metrics }),
      ...(counts.size && { counts: Array.from(counts, ([name, value]) => ({ name, value })) }),
    }));
    this.forget();
    if (!reports.length) return;
    try {
      this.options.send(reports);
    } catch {
      // Nobody's transfer may fail for its figures.
    }
  }

  dispose(): void {
    this.isDisposed = true;
    this.forget();
  }

  private take(direction: Direction, add: (samples: Samples) => void): void {
    if (this.isDisposed) return;
    const samples = this.samples.get(direction) ?? { metrics: [], counts: new Map() };
    this.samples.set(direction, samples);
    add(samples);
    const { flushIntervalMs = 1000, maxBufferedSamples = 200 } = this.options;
    if (++this.pending >= maxBufferedSamples) this.flush();
    else this.timer ??= setTimeout(() => this.flush(), flushIntervalMs);
  }

  private forget(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.pending = 0;
    this.samples = new Map();
  }
}

/** For pages without transfers. */
const idle = new TransferPerfReporter({ send: () => {} });
idle.dispose();
let current = idle;

export const getTransferPerfReporter = (): TransferPerfReporter => current;

/** Whoever measures finds this one from now on. Answers how to take it back. */
export function installTransferPerfReporter(reporter: TransferPerfReporter): () => void {
  current = reporter;
  return () => {
    if (current === reporter) current = idle;
  };
}
