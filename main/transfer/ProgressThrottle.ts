/** Hands on the latest value of each key, all together, at most once in an interval. */
export class ProgressThrottle<Value> {
  private readonly latest = new Map<string, Value>();
  private lastFlush = 0;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly intervalMs: number,
    private readonly sink: (values: Value[]) => void,
  ) {}

  push(key: string, value: Value): void {
    this.latest.set(key, value);
    const rest = this.lastFlush + this.intervalMs - performance.now();
    if (rest <= 0) this.flush();
    else this.timer ??= setTimeout(() => this.flush(), rest);
  }

  flush(): void {
    this.stopTimer();
    this.lastFlush = performance.now();
    if (!this.latest.size) return;
    const values = [...this.latest.values()];
    this.latest.clear();
    this.sink(values);
  }

  delete(key: string): void {
    this.latest.delete(key);
  }

  /** Nothing more is handed on of what has come. */
  dispose(): void {
    this.stopTimer();
    this.latest.clear();
  }

  private stopTimer(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
