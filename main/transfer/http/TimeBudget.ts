/** Time for an answer, which runs only while the other side has the turn. */
export class TimeBudget {
  private timer: NodeJS.Timeout | undefined;
  private deadline = 0;

  /** `rest` is in milliseconds and may be infinite. */
  constructor(
    private rest: number,
    private readonly onSpent: () => void,
  ) {}

  run(): void {
    if (this.rest === Number.POSITIVE_INFINITY) return;
    this.deadline = performance.now() + this.rest;
    this.timer = setTimeout(this.onSpent, Math.ceil(this.rest)).unref();
  }

  hold(): void {
    if (!this.timer) return;
    clearTimeout(this.timer);
    this.timer = undefined;
    this.rest = Math.max(0, this.deadline - performance.now());
  }
}
