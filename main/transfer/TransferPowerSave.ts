import type { Stop } from '../../shell/signal';
import type { ShellPage, ShellSystem } from '../../shell/types';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('transfer-power-save');

/** Each block is a process: not one for each of many small files. */
const releaseAfterMs = 1000;

/** Keeps the system awake while a transfer runs, if its owner wants that. */
export class TransferPowerSave {
  private readonly owners = new Map<string, ShellPage>();
  private readonly followed = new WeakSet<ShellPage>();
  private unblock: Stop | undefined;
  private releaseTimer: NodeJS.Timeout | undefined;

  constructor(
    private readonly system: Pick<ShellSystem, 'blockSuspension'>,
    private readonly isWanted: () => boolean,
  ) {}

  track(taskId: string, page: ShellPage): void {
    if (page.destroyed) return;
    this.owners.set(taskId, page);
    this.follow();
    if (this.followed.has(page)) return;
    this.followed.add(page);
    page.closed.once(() => {
      for (const [id, owner] of this.owners) if (owner === page) this.untrack(id);
    });
  }

  untrack(taskId: string): void {
    if (!this.owners.delete(taskId) || this.owners.size) return;
    this.releaseTimer = setTimeout(() => this.release(), releaseAfterMs).unref();
  }

  /** The wish may have changed. */
  follow(): void {
    if (this.owners.size && this.isWanted()) this.block();
    else this.release();
  }

  reset(): void {
    this.owners.clear();
    this.release();
  }

  private block(): void {
    clearTimeout(this.releaseTimer);
    if (this.unblock) return;
    this.unblock = this.system.blockSuspension('Transfers are running');
    log.info('[transfer-power-save] started');
  }

  private release(): void {
    clearTimeout(this.releaseTimer);
    if (!this.unblock) return;
    this.unblock();
    this.unblock = undefined;
    log.info('[transfer-power-save] stopped');
  }
}
