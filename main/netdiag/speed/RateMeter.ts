import { setTimeout as wait } from 'node:timers/promises';
import type { RateStats } from '../../../common/netDiag';
import { computeRateStats, lumpsMs, type RatePoint } from './computeRateStats';

const sampleMs = 250;
const tellMs = 500;
const arrivalMs = 20;
/** Between two samples. After a longer time the machine has stood still, and not the line. */
const longestGapMs = 2000;
/** Bad lines pause for a second or two. */
const deadMs = 5000;

export type TellRate = (bytes: number, bps: number) => void;

export interface Measured extends RateStats {
  bytes: number;
  durationMs: number;
}

/** Counts the bytes of one case from its first one on. */
export class RateMeter {
  private readonly points: RatePoint[] = [];
  private readonly moving = new Map<unknown, number>();
  private completed = 0;
  private received = 0;
  private startedAt: number | undefined;
  private sampledAt = 0;
  private frames = 0;
  private fastFrames = 0;
  private lately: RatePoint[] = [];
  private measured: Measured | undefined;
  private readonly timers: NodeJS.Timeout[];

  /**
   * Once it has begun, the callback hears of all bytes, and of the latest rate. Uploads need to know what of
   * their bytes still waits in this machine.
   */
  constructor(
    tell: TellRate,
    private readonly waiting = () => 0,
  ) {
    this.timers = [
      setInterval(() => this.sample(), sampleMs),
      setInterval(() => {
        if (this.startedAt === undefined) return;
        const now = { t: performance.now(), bytes: this.bytes };
        const spanMs = lumpsMs((now.bytes / this.elapsedMs) * 1000, this.elapsedMs);
        this.lately = [...this.lately, now].filter(({ t }) => t >= now.t - spanMs);
        const [first = now] = this.lately;
        const ms = now.t - first.t;
        tell(now.bytes, ms > 0 ? Math.round(((now.bytes - first.bytes) / ms) * 1000) : 0);
      }, tellMs),
    ];
  }

  /** Later calls do nothing. The beginning may lie before the first byte. */
  begin(at = performance.now()): void {
    if (this.startedAt !== undefined) return;
    this.startedAt = at;
    this.sampledAt = performance.now();
    this.lately = [{ t: at, bytes: 0 }];
    this.sample();
  }

  get elapsedMs(): number {
    return this.startedAt === undefined ? 0 : performance.now() - this.startedAt;
  }

  /** Those that the other side has got. */
  get bytes(): number {
    const taken = [...this.moving.values()].reduce((sum, bytes) => sum + bytes, this.completed);
    this.received = Math.max(this.received, taken - this.waiting());
    return this.received;
  }

  /** Since when nothing has moved. */
  get stillMs(): number {
    const last = this.points.at(-1);
    const first = this.points.find(({ bytes }) => bytes === last?.bytes);
    return last ? last.t - first!.t : 0;
  }

  /** At its end nothing moved any more. */
  get isDead(): boolean {
    return this.stillMs >= deadMs;
  }

  /** So much of an item is there by now. */
  advance(item: unknown, bytes: number): void {
    this.moving.set(item, bytes);
  }

  /** The item adds its size. */
  end(item: unknown, size = this.moving.get(item) ?? 0): void {
    this.moving.delete(item);
    this.completed += size;
  }

  /** A report of the upload engine. Its flow state says whether the allowance for fast uploads carries the file. */
  countFrame(flowState: number): void {
    this.frames++;
    if (flowState === 1) this.fastFrames++;
  }

  get highSpeedRatio(): number | null {
    return this.frames ? this.fastFrames / this.frames : null;
  }

  /** Later calls answer the same. */
  stop(): Measured {
    this.measured ??= this.measure();
    return this.measured;
  }

  /** Before the connections close: what waits in them never gets anywhere. */
  stopWith(signal: AbortSignal): void {
    signal.addEventListener('abort', () => this.stop(), { once: true });
  }

  /** As soon as so much has arrived: what the service does with it then is no matter of the line. */
  async stopAt(bytes: number): Promise<void> {
    while (!this.measured && this.bytes < bytes) await wait(arrivalMs);
    this.stop();
  }

  private measure(): Measured {
    for (const timer of this.timers) clearInterval(timer);
    this.sample();
    const { t = 0, bytes = 0 } = this.points.at(-1) ?? {};
    const durationMs = Math.round(t);
    // Bytes come in lumps. The one that was under way at the end doesn't count, and neither does its time.
    return { bytes, durationMs, ...computeRateStats(this.points, t - this.stillMs) };
  }

  private sample(): void {
    if (this.startedAt === undefined) return;
    const now = performance.now();
    const gapMs = now - this.sampledAt;
    this.sampledAt = now;
    if (gapMs > longestGapMs) this.startedAt += gapMs - sampleMs;
    this.points.push({ t: this.elapsedMs, bytes: this.bytes });
  }
}
