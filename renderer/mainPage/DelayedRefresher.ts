/** Runs an action a while after the last request for it, so that a burst of requests ends in one run. */
export class DelayedRefresher {
  private timer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly delay: number,
    private readonly action: () => Promise<unknown>,
  ) {}

  schedule = (): void => {
    this.cancel();
    // What fails here is refreshed at the next occasion.
    this.timer = setTimeout(() => void this.action().catch(() => {}), this.delay);
  };

  cancel(): void {
    clearTimeout(this.timer);
  }
}
