import { createLogger } from '../../foundation/log';
import type { DirSnapshot } from '../records';

const log = createLogger('DiskListLoader');

export type OnPartial = (snapshot: DirSnapshot) => void;

/** A load that is under way, with all who wait for it and for the rows that can be shown before its end. */
export class PendingLoad {
  readonly result: Promise<DirSnapshot>;
  private settle!: (result: Promise<DirSnapshot>) => void;
  private readonly followers: OnPartial[] = [];
  private shown?: DirSnapshot;

  constructor() {
    this.result = new Promise(resolve => {
      this.settle = resolve;
    });
  }

  become(result: Promise<DirSnapshot>): void {
    this.settle(result);
  }

  /** Who comes later sees at once what the others see. */
  follow(follower: OnPartial | undefined): void {
    if (!follower) return;
    this.followers.push(follower);
    if (this.shown) tell(follower, this.shown);
  }

  /** Somebody waits and has seen nothing yet. */
  get wantsRows(): boolean {
    return this.followers.length > 0 && !this.shown;
  }

  get rowsShown(): number {
    return this.shown?.items.length ?? 0;
  }

  readonly show = (snapshot: DirSnapshot): void => {
    this.shown = snapshot;
    for (const follower of this.followers) tell(follower, snapshot);
  };
}

function tell(follower: OnPartial, snapshot: DirSnapshot): void {
  try {
    follower(snapshot);
  } catch (error) {
    log.warn('[DiskListLoader] onPartial failed', error);
  }
}
