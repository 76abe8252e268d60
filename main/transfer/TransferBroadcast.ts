import { channels } from '../../bridge/channels';
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../common/transferTask';
import type { ShellPage } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('transfer-broadcast');

/** Tells each page how its own transfers stand: the latest of each, all of one turn together. */
export class TransferBroadcast {
  private readonly owners = new Map<string, ShellPage>();
  private readonly followed = new WeakSet<ShellPage>();
  private readonly pending = new Map<ShellPage, Map<string, TransferTaskSnapshot>>();
  private isFlushScheduled = false;

  constructor(private readonly registry: Pick<BridgeRegistry, 'push'>) {}

  register(taskId: string, page: ShellPage): void {
    this.owners.set(taskId, page);
    if (this.followed.has(page)) return;
    this.followed.add(page);
    page.closed.once(() => this.forget(page));
  }

  unregister(taskId: string): void {
    const page = this.owners.get(taskId);
    this.owners.delete(taskId);
    if (page) this.pending.get(page)?.delete(taskId);
  }

  /** To the task's page, unless that is the one that knows already. */
  broadcast(snapshot: TransferTaskSnapshot, exceptFor?: ShellPage): void {
    const page = this.owners.get(snapshot.id);
    if (!page) {
      log.debug(`[TransferBroadcast] no wc for task: ${snapshot.id}, skip`);
      return;
    }
    if (page === exceptFor) return;
    const snapshots = this.pending.get(page) ?? new Map<string, TransferTaskSnapshot>();
    this.pending.set(page, snapshots.set(snapshot.id, snapshot));
    if (isTerminalTransferStatus(snapshot.status)) this.flush();
    else this.scheduleFlush();
  }

  private scheduleFlush(): void {
    if (this.isFlushScheduled) return;
    this.isFlushScheduled = true;
    process.nextTick(() => this.flush());
  }

  private flush(): void {
    this.isFlushScheduled = false;
    for (const [page, snapshots] of this.pending) {
      if (snapshots.size) this.registry.push(page, channels.transfer.progressBatch, [...snapshots.values()]);
    }
    this.pending.clear();
  }

  private forget(page: ShellPage): void {
    this.pending.delete(page);
    for (const [taskId, owner] of this.owners) if (owner === page) this.owners.delete(taskId);
  }
}
