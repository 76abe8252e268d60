const pauseMs = 60_000;
const mostEntries = 5000;

/** Lets each thing pass so many times. A minute after the first that didn't, all may come again. */
export class RepeatLimit {
  private readonly counts = new Map<string, number>();
  private reset?: ReturnType<typeof setTimeout>;

  /** Whether it would not pass. */
  isOver(key: string, limit: number): boolean {
    const isOver = limit > 0 && (this.counts.get(key) ?? 0) >= limit;
    if (isOver) this.reset ??= setTimeout(() => this.clear(), pauseMs);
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
    clearTimeout(this.reset);
    this.reset = undefined;
    this.counts.clear();
  }
}
