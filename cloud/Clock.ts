/**
 * The cloud's time, for all that it keeps. It can go ahead of the machine's, so that what is good for days ends at once.
 * How long something takes is measured with the machine's.
 */
export class Clock {
  aheadMs = 0;

  now(): number {
    return Date.now() + this.aheadMs;
  }
}
