/** Runs an action at once, but never twice within a time. What is wanted too early is done when the time is over. */
export class SpacedAction {
  private last = Number.NEGATIVE_INFINITY;
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly spacing: number,
    private readonly action: () => void,
  ) {}

  run = (): void => {
    const early = this.last + this.spacing - performance.now();
    // A timer knows no parts of a millisecond, so it may end a little before the time: that counts, too.
    if (early > 0) this.timer ??= setTimeout(() => this.runNow(), early);
    else this.runNow();
  };

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private runNow(): void {
    this.cancel();
    this.last = performance.now();
    this.action();
  }
}
