import { setTimeout as wait } from 'node:timers/promises';

const longestPiece = 128 * 1024;
/** A piece that comes late may be followed by others sooner. */
const catchUpMs = 200;

/** Holds all who ask it to one rate, each in turn. */
export class SendRate {
  private bytesPerSecond = 0;
  private nextAt = 0;

  /** 0 for no limit. */
  set(bytesPerSecond: number): void {
    this.bytesPerSecond = bytesPerSecond;
    this.nextAt = 0;
  }

  /** Many a second, so that every connection moves and a new rate is soon felt. */
  get piece(): number {
    if (!this.bytesPerSecond) return longestPiece;
    return Math.max(512, Math.min(longestPiece, Math.floor(this.bytesPerSecond / 16)));
  }

  async admit(bytes: number): Promise<void> {
    if (!this.bytesPerSecond) return;
    const now = performance.now();
    const at = Math.max(this.nextAt, now - catchUpMs);
    this.nextAt = at + (bytes / this.bytesPerSecond) * 1000;
    if (at > now) await wait(at - now, undefined, { ref: false });
  }
}
