import type { RateStats } from '../../../common/netDiag';
import { computeRateStats, type RatePoint } from './computeRateStats';

const sampleMs = 250;
const tellMs = 500;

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
  private startedAt: number | undefined;
  private frames = 0;
  private fastFrames = 0;
  private lately: RatePoint[] = [];
  private readonly timers: NodeJS.Timeout[];

  /** Once it has begun, the callback hears of all bytes, and of the rate in the last second. */
  constructor(tell: TellRate) {
    this.timers = [
      setInterval(() => this.sample(), sampleMs),
      setInterval(() => {
        if (this.startedAt === undefined) return;
        const now = { t: performance.now(), bytes: this.bytes };
        this.lately = [...this.lately, now].filter(({ t }) => t >= now.t - 1000);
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
    this.lately = [{ t: at, bytes: 0 }];
    this.sample();
  }

  get elapsedMs(): number {
    return this.startedAt === undefined ? 0 : performance.now() - this.startedAt;
  }

  get bytes(): number {
    return [...this.moving.values()].reduce((sum, bytes) => sum + bytes, this.completed);
  }

  /** So much of an item is there by now. */
  advance(item: unknown, bytes: number): void {
    this.moving.set(item, bytes);
  }

  /** The item adds its size, or nothing when it was given up. */
  end(item: unknown, size = 0): void {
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

  stop(): Measured {
    for (const timer of this.timers) clearInterval(timer);
    this.sample();
    const durationMs = Math.round(this.points.at(-1)?.t ?? 0);
    return { bytes: this.bytes, durationMs, ...computeRateStats(this.points, durationMs) };
  }

  private sample(): void {
    if (this.startedAt !== undefined) this.points.push({ t: this.elapsedMs, bytes: this.bytes });
  }
}
