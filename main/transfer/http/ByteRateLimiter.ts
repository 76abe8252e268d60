const burstMs = 100;
const grantMs = 50;
const largestGrant = 64 * 1024;

interface Waiter {
  maxBytes: number;
  release(bytes: number): void;
}

/** Lets so many bytes through in a second, whoever asks first first. */
export class ByteRateLimiter {
  private rate = 0;
  private credit = 0;
  private updatedAt = performance.now();
  private timer: NodeJS.Timeout | undefined;
  private readonly waiting = new Set<Waiter>();

  get limited(): boolean {
    return this.rate > 0;
  }

  /** In bytes per second; 0 for no limit. */
  setRate(bytesPerSecond: number): void {
    if (bytesPerSecond === this.rate) return;
    this.refill();
    this.rate = bytesPerSecond;
    this.credit = Math.min(this.credit, this.capacity);
    this.serve();
  }

  /** Answers how many bytes may pass now; 0 once the signal has stopped the wait. */
  take(maxBytes: number, signal: AbortSignal): Promise<number> {
    if (signal.aborted) return Promise.resolve(0);
    if (!this.limited) return Promise.resolve(maxBytes);
    return new Promise(resolve => {
      const stop = () => {
        this.waiting.delete(waiter);
        resolve(0);
        this.serve();
      };
      const waiter = {
        maxBytes,
        release(bytes: number) {
          signal.removeEventListener('abort', stop);
          resolve(bytes);
        },
      };
      signal.addEventListener('abort', stop, { once: true });
      this.waiting.add(waiter);
      this.serve();
    });
  }

  private get capacity(): number {
    return this.limited ? Math.max(1, (this.rate * burstMs) / 1000) : 0;
  }

  private refill(): void {
    const now = performance.now();
    const earned = ((now - this.updatedAt) * this.rate) / 1000;
    this.credit = Math.min(this.capacity, this.credit + earned);
    this.updatedAt = now;
  }

  private serve(): void {
    clearTimeout(this.timer);
    this.refill();
    const slice = Math.min(largestGrant, Math.max(1, Math.floor((this.rate * grantMs) / 1000)));
    for (const waiter of this.waiting) {
      const grant = this.limited ? Math.min(slice, waiter.maxBytes) : waiter.maxBytes;
      if (this.limited) {
        const missing = grant - this.credit;
        if (missing > 0) {
          const wait = Math.max(1, Math.ceil((missing * 1000) / this.rate));
          this.timer = setTimeout(() => this.serve(), wait).unref();
          return;
        }
        this.credit -= grant;
      }
      this.waiting.delete(waiter);
      waiter.release(grant);
    }
  }
}
