import { channels } from '../../bridge/channels';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { createLogger } from '../foundation/log';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import { bindTransferPersistence } from './persistence/bindTransferPersistence';
import { type QuitRecovery, TransferPersistence } from './persistence/TransferPersistence';
import { transferServiceToken } from './service/TransferService';

const log = createLogger('transfer');

interface SessionNeeds {
  /** Hears of the tasks that were under way when the account's client ended. */
  onRestored(interrupted: readonly TransferTaskSnapshot[]): void;
  container: ServiceContainer;
  platform: PlatformAdapter;
  store: AppStore;
}

/** Keeps an account's transfers over restarts: its lists come with the sign-in and are saved when the page goes. */
export class TransferSession {
  readonly persistence: TransferPersistence;
  /** What ran when the client was quit. It is tried once, and for that account alone. */
  private pendingRecovery?: { uid: string; recovery: QuitRecovery };

  constructor(private readonly needs: SessionNeeds) {
    this.persistence = new TransferPersistence(
      needs.platform.storage,
      () => needs.container.resolve(transferServiceToken).noteUnlisted(),
      taskIds => needs.platform.ipc.send(channels.download.forgetTargets, taskIds),
    );
    bindTransferPersistence(needs.store, this.persistence);
    addEventListener('beforeunload', () => this.flushOnUnload());
  }

  get awaitsConfirmation(): boolean {
    return this.pendingRecovery !== undefined;
  }

  readonly begin = (uid: string): void => {
    this.pendingRecovery = undefined;
    if (!uid) return;
    const { container, store } = this.needs;
    this.persistence.setUid(uid);
    const kept = this.persistence.hydrate(store.dispatch);
    if (kept.quitRecovery) this.pendingRecovery = { uid, recovery: kept.quitRecovery };
    container
      .resolve(transferServiceToken)
      .recovery.hydrateContexts(
        kept.uploadContexts,
        kept.downloadContexts,
        kept.downloadPendingInputs,
        kept.uploadFolders,
      );
    this.needs.onRestored(kept.interrupted);
  };

  /** The host knows that the lists are those of the last quit: only then does anything go on by itself. */
  readonly resumeAfterQuit = (uid: string): void => {
    if (this.pendingRecovery?.uid !== uid) return;
    const { revision, uploadIds, downloadIds } = this.pendingRecovery.recovery;
    this.pendingRecovery = undefined;
    const { container, platform } = this.needs;
    const resume = async () => {
      if (platform.ipc.invokeSync(channels.transferRecovery.claim, revision) !== true) return;
      await container.resolve(transferServiceToken).recovery.resumeAfterQuit(uploadIds, downloadIds);
    };
    resume().catch(error => log.warn('[transfer] restart recovery failed', error));
  };

  private flushOnUnload(): void {
    const { container, platform, store } = this.needs;
    container.resolve(transferServiceToken).prepareUnload();
    const { transfer } = store.getState();
    const { flush } = channels.transferRecovery;
    try {
      const revision = platform.ipc.invokeSync(flush);
      const commit = (writes: [string, string | null][]) => platform.ipc.invokeSync(flush, writes) === true;
      if (typeof revision === 'string' && this.persistence.flush(transfer, { revision, commit })) return;
    } catch {
      // The ordinary way is left.
    }
    this.persistence.flush(transfer);
  }
}
