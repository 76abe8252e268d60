import { setTimeout as wait } from 'node:timers/promises';

/** How long the cloud takes at least for what it works on by itself, such as unpacking an archive. */
export class WorkPace {
  seconds = 0;

  /** How much of the work may be done by now, from 0 to 1. */
  reached(started: number): number {
    return this.seconds ? Math.min(1, (Date.now() - started) / 1000 / this.seconds) : 1;
  }

  /** For the end of the work. */
  async rest(started: number, signal: AbortSignal): Promise<void> {
    while (this.reached(started) < 1) await wait(100, undefined, { signal });
  }
}
