const pauseMs = 60_000;
const mostEntries = 5000;

/** Lets each thing pass so many times. A minute after the first that didn't, all may come again. */
export class RepeatLimit {
  private readonly counts = new Map<string, number>();
  private refusedAt?: number;

  /** Whether it would not pass. */
  isOver(key: string, limit: number): boolean {
    if (this.refusedAt !== undefined && Math.abs(Date.now() - this.refusedAt) >= pauseMs) this.clear();
    const isOver = limit > 0 && (this.counts.get(key) ?? 0) >= limit;
    if (isOver) this.refusedAt ??= Date.now();
    return isOver;
  }

  admits(key: string, limit: number): boolean {
    if (this.isOver(key, limit)) return false;
    // Every picture has an address of its own.
    if (this.counts.size >= mostEntries) this.counts.clear();
    this.counts.set(key, (this.counts.get(key) ?? 0) + 1);
    return true;
  }

  clear(): void {
    this.refusedAt = undefined;
    this.counts.clear();
  }
}
