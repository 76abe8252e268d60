import { createLogger } from '../../foundation/log';
import type { DirSnapshot } from '../records';

const log = createLogger('DiskListLoader');

export type OnPartial = (snapshot: DirSnapshot) => void;

/** A load that is under way, with all who wait for it and for the rows that can be shown before its end. */
export class PendingLoad {
  readonly result: Promise<DirSnapshot>;
  private settle!: (result: Promise<DirSnapshot>) => void;
  readonly followers: OnPartial[] = [];
  private shown?: DirSnapshot;
  private wake = () => {};

  constructor() {
    this.result = new Promise(resolve => {
      this.settle = resolve;
    });
  }

  become(result: Promise<DirSnapshot>): void {
    this.settle(result);
  }

  /** Who comes later sees at once what the others see: files may have been added to the known rows since. */
  follow(followers: readonly OnPartial[], known?: DirSnapshot): void {
    this.followers.push(...followers);
    if (this.shown && known) this.shown = { ...this.shown, items: known.items, total: known.total };
    for (const follower of followers) if (this.shown) tell(follower, this.shown);
  }

  /** In milliseconds. It ends early when the load has lost its purpose. */
  rest(pause: number): Promise<void> {
    return new Promise(resolve => {
      const timer = setTimeout(resolve, pause);
      this.wake = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }

  endRest(): void {
    this.wake();
  }

  /** Somebody waits and has seen nothing yet. */
  get wantsRows(): boolean {
    return this.followers.length > 0 && !this.shown;
  }

  get isChanging(): boolean | undefined {
    return this.shown?.isChanging;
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
