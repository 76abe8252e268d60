/**
 * One piece of work after the other, and never before the caller has gone on. What somebody waits for goes before what
 * happens by itself.
 */
export class Turns {
  /** How many have ended well. */
  done = 0;
  private readonly urgent: (() => Promise<void>)[] = [];
  private readonly others: (() => Promise<void>)[] = [];
  private isRunning = false;

  take<Result>(work: () => Promise<Result>, { isUrgent = false } = {}): Promise<Result> {
    return new Promise((resolve, reject) => {
      const turn = async () => {
        try {
          const result = await work();
          this.done++;
          resolve(result);
        } catch (error) {
          reject(error);
        }
      };
      (isUrgent ? this.urgent : this.others).push(turn);
      void this.run();
    });
  }

  private async run(): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    await undefined;
    for (let next = this.next(); next; next = this.next()) await next();
    this.isRunning = false;
  }

  private next() {
    return this.urgent.shift() ?? this.others.shift();
  }
}
