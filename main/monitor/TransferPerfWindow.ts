import type { TransferPerfReport } from '../../common/transferPerf';

interface Metric {
  n: number;
  p50: number;
  p95: number;
  max: number;
}

export interface TransferPerfSummary {
  windowSec: number;
  metrics: Record<string, Metric>;
  counts: Record<string, number>;
  bytes: number;
  bytesPerSec: number;
  /** For the log. */
  line: string;
}

const mostSamples = 4096;
const isName = (name: string): boolean => /^[a-z][\w.-]{0,47}$/i.test(name);

/** What was measured in one direction, from the first sample on until somebody takes the sum of it. */
export class TransferPerfWindow {
  private samples = new Map<string, number[]>();
  private counts = new Map<string, number>();
  private bytes = 0;
  private beganAt?: number;

  constructor(private readonly direction: TransferPerfReport['direction']) {}

  record(name: string, ms: number): void {
    if (!isName(name) || !Number.isFinite(ms)) return;
    this.begin();
    const values = this.samples.get(name) ?? [];
    this.samples.set(name, values);
    if (values.length < mostSamples) values.push(Math.max(0, ms));
  }

  count(name: string, amount: number): void {
    if (!isName(name) || !isPositive(amount)) return;
    this.begin();
    this.counts.set(name, (this.counts.get(name) ?? 0) + amount);
  }

  addBytes(amount: number): void {
    if (!isPositive(amount)) return;
    this.begin();
    this.bytes += amount;
  }

  get isEmpty(): boolean {
    return this.beganAt === undefined;
  }

  /** Empties the window. */
  takeSummary(): TransferPerfSummary | undefined {
    if (this.beganAt === undefined) return undefined;
    const elapsed = Date.now() - this.beganAt;
    const { bytes } = this;
    const metrics = Object.fromEntries(
      sorted(this.samples).map(([name, values]) => [name, metricOf(values)]),
    );
    const counts = Object.fromEntries(sorted(this.counts));
    const windowSec = Math.round(elapsed / 100) / 10;
    const bytesPerSec = elapsed > 0 ? (bytes / elapsed) * 1000 : 0;
    const line = [
      `[${this.direction}-perf] window=${windowSec.toFixed(1)}s`,
      `bytes=${bytes}`,
      `throughput=${rateText(bytesPerSec)}`,
      ...Object.entries(metrics).map(
        ([name, { n, p50, p95, max }]) => `${name}(n=${n} p50/p95/max)=${p50}/${p95}/${max}ms`,
      ),
      ...Object.entries(counts).map(([name, value]) => `${name}=${value}`),
    ].join(' ');
    this.samples = new Map();
    this.counts = new Map();
    this.bytes = 0;
    this.beganAt = undefined;
    return { windowSec, metrics, counts, bytes, bytesPerSec, line };
  }

  /** Time in which nothing moved doesn't count. */
  private begin(): void {
    this.beganAt ??= Date.now();
  }
}

/** The fields of an event; all are texts. */
export function flattenPerfSummary(summary: TransferPerfSummary): Record<string, string> {
  const { windowSec, bytes, bytesPerSec, metrics, counts } = summary;
  const fields = Object.entries({ windowSec, bytes, bytesPerSec: Math.round(bytesPerSec) });
  for (const [name, metric] of Object.entries(metrics))
    for (const [ending, value] of Object.entries(metric)) fields.push([`${name}_${ending}`, value]);
  for (const [name, value] of Object.entries(counts)) fields.push([`${name}_count`, value]);
  return Object.fromEntries(fields.map(([name, value]) => [name, String(value)]));
}

const isPositive = (value: number): boolean => value > 0 && Number.isFinite(value);

const sorted = <Value>(map: ReadonlyMap<string, Value>): [string, Value][] =>
  [...map].sort(([a], [b]) => (a < b ? -1 : 1));

function metricOf(values: readonly number[]): Metric {
  const ascending = values.toSorted((a, b) => a - b);
  const at = (part: number) => ascending[Math.max(0, Math.ceil(part * ascending.length) - 1)]!;
  return { n: ascending.length, p50: at(0.5), p95: at(0.95), max: ascending.at(-1)! };
}

function rateText(rate: number): string {
  if (rate >= 1024 ** 2) return `${(rate / 1024 ** 2).toFixed(2)}MB/s`;
  return rate >= 1024 ? `${(rate / 1024).toFixed(1)}KB/s` : `${Math.round(rate)}B/s`;
}
