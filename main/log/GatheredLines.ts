const longestWaitMs = 100;

/** Lines that are written together: each write costs far more than a line in it. */
export class GatheredLines {
  private waiting = '';
  private timer?: NodeJS.Timeout;

  constructor(private readonly write: (lines: string) => void) {}

  add(line: string, isUrgent: boolean): void {
    this.waiting += `${line}\n`;
    if (isUrgent) this.pass();
    else this.timer ??= setTimeout(() => this.pass(), longestWaitMs).unref();
  }

  /** Writes at once what waits. */
  pass(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const lines = this.waiting;
    this.waiting = '';
    if (lines) this.write(lines);
  }
}
