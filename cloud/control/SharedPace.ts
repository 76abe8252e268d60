import { setTimeout as wait } from 'node:timers/promises';

/** Holds all that passes here at the same time to one rate. */
export class SharedPace {
  private due = 0;

  constructor(readonly kilobytesPerSecond: number) {}

  async *hold(bytes: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
    for await (const part of bytes) {
      this.due =
        Math.max(this.due, performance.now()) + (part.length / this.kilobytesPerSecond / 1024) * 1000;
      await wait(this.due - performance.now());
      yield part;
    }
  }
}
