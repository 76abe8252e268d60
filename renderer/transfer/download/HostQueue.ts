import { channels } from '../../../bridge/channels';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';

const log = createLogger('TransferService');

/** The host's queue: downloads wait there instead of in this page, unless it has no length. */
export class HostQueue {
  constructor(
    private readonly platform: PlatformAdapter,
    private readonly length = 0,
  ) {}

  get isUsed(): boolean {
    return this.length > 0;
  }

  /** All that haven't begun, or these. */
  async withdraw(status: 'paused' | 'canceled', ids?: string[]): Promise<void> {
    if (!this.isUsed) return;
    try {
      await this.platform.ipc.invoke(channels.download.withdrawQueued, { status, ids });
    } catch (error) {
      log.error('[TransferService] 撤回主进程待启动下载失败:', error);
    }
  }

  async setLimit(limit: number): Promise<void> {
    if (!this.isUsed) return;
    try {
      await this.platform.ipc.invoke(channels.download.setQueueLimit, limit);
    } catch (error) {
      log.error('[TransferService] 更新主进程下载并发失败:', error);
    }
  }
}
