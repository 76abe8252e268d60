/** The cloud's time. It can go ahead of the machine's, so that what is good for days can end at once. */
export class Clock {
  aheadMs = 0;

  now(): number {
    return Date.now() + this.aheadMs;
  }
}
