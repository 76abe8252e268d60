const oneFrame = 16;
/** In milliseconds: on a slow machine keys come before timers, and whoever types on would have nothing saved. */
const patience = 3000;

/** Work that becomes due again and again while somebody types. What takes long is done seldom. */
export class PacedWork {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private holds = 0;
  private took = 0;
  private dueSince = 0;
  isDue = false;

  constructor(private readonly work: () => void) {}

  soon(): void {
    if (!this.isDue) this.dueSince = performance.now();
    this.isDue = true;
    if (this.holds) return;
    if (performance.now() - this.dueSince > patience + 20 * this.took) this.ifDue();
    else this.timer ??= setTimeout(() => this.ifDue(), Math.max(oneFrame, 10 * this.took));
  }

  /** It waits for this, which never fails, unless somebody can't wait. */
  async holdFor(reason: Promise<unknown>): Promise<void> {
    this.holds++;
    this.stopTimer();
    await reason;
    this.holds--;
    // What it has waited for may have to be taken over first.
    this.dueSince = performance.now();
    if (this.isDue) this.soon();
  }

  ifDue(): void {
    if (!this.isDue) return;
    this.stop();
    const start = performance.now();
    this.work();
    this.took = performance.now() - start;
  }

  stop(): void {
    this.stopTimer();
    this.isDue = false;
  }

  private stopTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
