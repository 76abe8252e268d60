interface Waiter {
  priority: number;
  ahead: number;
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

  /** Whoever may go ahead gets in though so many more are there than the limit allows, but overtakes nobody. */
  acquire(priority = Number.NEGATIVE_INFINITY, ahead = 0): Promise<void> {
    return new Promise(resume => {
      const place = this.queue.findLastIndex(waiter => waiter.priority >= priority) + 1;
      this.queue.splice(place, 0, { priority, ahead, resume });
      this.pump();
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
    for (let [next] = this.queue; next && this.current < this.max + next.ahead; [next] = this.queue) {
      this.current++;
      this.queue.shift();
      next.resume();
    }
  }
}
