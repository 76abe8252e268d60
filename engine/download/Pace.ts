/** Holds one task to a speed, in bytes per second. */
export class Pace {
  private freeAt = 0;

  constructor(private readonly rate: number) {}

  /** Settles when the bytes would have come at this speed. */
  take(bytes: number): Promise<void> {
    const now = performance.now();
    this.freeAt = Math.max(now, this.freeAt) + (bytes * 1000) / this.rate;
    return new Promise(resolve => void setTimeout(resolve, this.freeAt - now).unref());
  }
}
