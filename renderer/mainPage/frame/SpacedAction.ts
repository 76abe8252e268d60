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
    if (early > 0) {
      this.timer ??= setTimeout(this.run, early);
      return;
    }
    this.cancel();
    this.last = performance.now();
    this.action();
  };

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
