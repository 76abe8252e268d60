interface Refresh {
  timer?: ReturnType<typeof setTimeout>;
  isRunning: boolean;
  /** Asked for again while it runs. */
  isDirty: boolean;
}

/** Refreshes a folder once after a row of uploads into it, not once for each. */
export class DirRefreshDebouncer {
  private readonly refreshes = new Map<string, Refresh>();

  constructor(
    private readonly refresh: (dirKey: string) => Promise<unknown>,
    private readonly delay = 2000,
  ) {}

  schedule(dirKey: string): void {
    const entry = this.refreshes.get(dirKey) ?? { isRunning: false, isDirty: false };
    this.refreshes.set(dirKey, entry);
    if (entry.isRunning) {
      entry.isDirty = true;
      return;
    }
    clearTimeout(entry.timer);
    entry.timer = setTimeout(() => this.run(dirKey, entry), this.delay);
  }

  dispose(): void {
    for (const { timer } of this.refreshes.values()) clearTimeout(timer);
    this.refreshes.clear();
  }

  private async run(dirKey: string, entry: Refresh): Promise<void> {
    entry.isRunning = true;
    do {
      entry.isDirty = false;
      // The folder shows its own failure.
      await this.refresh(dirKey).catch(() => {});
    } while (entry.isDirty);
    entry.isRunning = false;
    if (this.refreshes.get(dirKey) === entry) this.refreshes.delete(dirKey);
  }
}
