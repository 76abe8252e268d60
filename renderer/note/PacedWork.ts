const oneFrame = 16;

/** Work that becomes due again and again while somebody types. What takes long is done seldom. */
export class PacedWork {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private took = 0;

  constructor(private readonly work: () => void) {}

  soon(): void {
    this.timer ??= setTimeout(() => this.ifDue(), Math.max(oneFrame, 10 * this.took));
  }

  ifDue(): void {
    if (this.timer === undefined) return;
    this.stop();
    const start = performance.now();
    this.work();
    this.took = performance.now() - start;
  }

  stop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
