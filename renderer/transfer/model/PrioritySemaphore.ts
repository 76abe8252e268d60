interface Waiter {
  priority: number;
  resume(): void;
}

/** Lets so many in at a time. The others wait: the higher priority first, and equal ones in their order. */
export class PrioritySemaphore {
  private current = 0;
  private readonly queue: Waiter[] = [];

  constructor(private max: number) {}

  get limit(): number {
    return this.max;
  }

  /** Negative after the limit was lowered below what is in use. */
  get available(): number {
    return this.max - this.current;
  }

  acquire(priority = Number.NEGATIVE_INFINITY): Promise<void> {
    if (this.current < this.max) {
      this.current++;
      return Promise.resolve();
    }
    return new Promise(resume => {
      const place = this.queue.findLastIndex(waiter => waiter.priority >= priority) + 1;
      this.queue.splice(place, 0, { priority, resume });
    });
  }

  release(): void {
    this.current--;
    this.pump();
  }

  resize(limit: number): void {
    this.max = limit;
    this.pump();
  }

  private pump(): void {
    while (this.queue.length && this.current < this.max) {
      this.current++;
      this.queue.shift()!.resume();
    }
  }
}
