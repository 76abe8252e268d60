import { giveUpAfter } from '../../common/limit';

export type StallReason = 'idle' | 'start_timeout';

/** Shared by the tasks of a service: while one gets on, those that wait for their turn may go on waiting. */
export interface PoolProgress {
  /** On the clock of `performance.now()`. */
  lastAdvanceAt?: number;
}

/** What an engine knows of a task that waits or runs. */
export interface StallActivity {
  enqueued: boolean;
  /** Once it transfers: milliseconds since its last new byte. */
  claimedIdleMs?: number;
  /** While it waits: milliseconds since any task got a new byte. */
  poolIdleMs?: number;
  /** It is held back on purpose. */
  allowExtendedWait: boolean;
}

interface Needs {
  onTimeout(reason: StallReason): void;
  poolProgress?: PoolProgress;
  /** Something has moved that no progress tells of. */
  hasRecentActivity?(): boolean;
  /** Decides alone when it is given: no progress counts beside it. */
  readActivity?(): StallActivity | undefined;
}

const idleLimitMs = 120_000;
const startLimitMs = 600_000;
const recheckMs = 5000;

/** Fires once, when a task has got nowhere for two minutes or hasn't begun within ten. */
export class StallWatchdog {
  private readonly startDeadline = performance.now() + startLimitMs;
  private lastBytes = 0;
  /** While it counts. */
  private stopLimit?: () => void;

  constructor(private readonly needs: Needs) {
    this.arm();
  }

  advance(bytes: number): void {
    if (this.needs.readActivity || !this.stopLimit || !Number.isFinite(bytes) || bytes <= this.lastBytes)
      return;
    this.lastBytes = bytes;
    if (this.needs.poolProgress) this.needs.poolProgress.lastAdvanceAt = performance.now();
    this.arm();
  }

  dispose(): void {
    this.stopLimit?.();
    this.stopLimit = undefined;
  }

  private arm(milliseconds = idleLimitMs): void {
    this.stopLimit?.();
    this.stopLimit = giveUpAfter(milliseconds, () => this.look());
  }

  private look(): void {
    const activity = this.needs.readActivity?.();
    const wait = this.needs.hasRecentActivity?.() ? recheckMs : this.waitOf(activity);
    if (wait > 0) {
      this.arm(Math.ceil(wait));
      return;
    }
    this.stopLimit = undefined;
    this.needs.onTimeout(this.hasNeverStarted(activity) ? 'start_timeout' : 'idle');
  }

  private waitOf(activity: StallActivity | undefined): number {
    if (!this.needs.readActivity) return this.waitForTurn();
    if (!activity?.enqueued) return 0;
    if (activity.claimedIdleMs !== undefined) return idleLimitMs - activity.claimedIdleMs;
    if (activity.poolIdleMs === undefined) return 0;
    const wait = idleLimitMs - activity.poolIdleMs;
    return activity.allowExtendedWait ? wait : Math.min(wait, this.startDeadline - performance.now());
  }

  private waitForTurn(): number {
    const lastAdvanceAt = this.needs.poolProgress?.lastAdvanceAt;
    if (this.lastBytes || lastAdvanceAt === undefined) return 0;
    return Math.min(lastAdvanceAt + idleLimitMs, this.startDeadline) - performance.now();
  }

  private hasNeverStarted(activity: StallActivity | undefined): boolean {
    if (performance.now() < this.startDeadline) return false;
    if (!this.needs.readActivity) return !this.lastBytes;
    return activity !== undefined && activity.claimedIdleMs === undefined && !activity.allowExtendedWait;
  }
}
