import { randomUUID } from 'node:crypto';
import { channels } from '../../bridge/channels';
import { isTransferArchiveKey, transferTasksKey } from '../../common/storedTransfers';
import type { ShellApp, ShellPage } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { StorageChanges } from '../storage/StorageBackend';

const log = createMainLogger('transfer-recovery');

const quitMark = 'transfer_clean_quit';

interface Store {
  readonly inMemory: boolean;
  get(key: string): string | undefined;
  writeBatch(changes: StorageChanges): void;
  getMeta(key: string): string | undefined;
  setMeta(key: string, value: string): void;
}

interface QuitRecord {
  uid: string;
  revision: string;
}

interface Checkpoint extends QuitRecord {
  owner: ShellPage;
  committed: boolean;
}

interface CoordinatorNeeds {
  app: Pick<ShellApp, 'pageGone'>;
  getAppStorage(): Store | null;
  getUid(): string | undefined;
}

/**
 * Lets the main page save its transfer lists one last time while the client quits, all at once, and tells the next run
 * whether the lists that it finds are those. Only then may it go on with what was under way by itself.
 */
export class TransferRecoveryCoordinator {
  /** The page of the main window's first tab. */
  private owner?: ShellPage;
  private quitting?: Checkpoint;
  private offer?: QuitRecord;

  constructor(private readonly needs: CoordinatorNeeds) {
    needs.app.pageGone.on(page => this.invalidateOffer(page));
  }

  register(registry: BridgeRegistry): void {
    this.offer = this.takeQuitRecord();
    registry.answerSync(channels.transferRecovery.flush, (page, writes) => this.flush(page, writes));
    registry.answerSync(channels.transferRecovery.claim, (page, revision) => this.claim(page, revision));
  }

  setOwner(page: ShellPage): void {
    if (this.owner || this.offer?.uid !== this.needs.getUid()) this.offer = undefined;
    this.owner = page;
    const invalidate = () => this.invalidateOffer(page);
    page.closed.once(invalidate);
    page.documentReady.once(() => page.navigated.on(invalidate));
  }

  isBusinessOwner(page: ShellPage): boolean {
    return page === this.owner && !page.destroyed;
  }

  beginQuit(): void {
    this.offer = undefined;
    const uid = this.needs.getUid();
    const { owner } = this;
    this.quitting =
      uid && owner && !owner.destroyed ? { uid, owner, revision: randomUUID(), committed: false } : undefined;
  }

  /** The engines have ended as well: the lists tell the truth. */
  finishQuit(): void {
    if (!this.quitting?.committed || this.quitting.uid !== this.needs.getUid()) return;
    const { uid, revision } = this.quitting;
    try {
      this.needs.getAppStorage()?.setMeta(quitMark, JSON.stringify({ uid, revision }));
    } catch (error) {
      log.warn('无法保存传输恢复标记', error);
    }
  }

  /** The lists of a quit, or of one that waits to be claimed, are the owner's alone. */
  ignoresWrite(page: ShellPage, key: string): boolean {
    const record = this.quitting ?? this.offer;
    if (!record) return false;
    const tasksKey = transferTasksKey(record.uid);
    const isList = key === tasksKey || isTransferArchiveKey(tasksKey, key);
    return isList && (Boolean(this.quitting?.committed) || page !== this.owner);
  }

  private invalidateOffer(page: ShellPage): void {
    if (page === this.owner) this.offer = undefined;
  }

  /** It counts for one start. */
  private takeQuitRecord(): QuitRecord | undefined {
    try {
      const store = this.needs.getAppStorage();
      const text = store?.getMeta(quitMark);
      if (!store || !text) return undefined;
      store.setMeta(quitMark, '');
      const { uid, revision } = Object(JSON.parse(text));
      if (typeof uid !== 'string' || typeof revision !== 'string') return undefined;
      return quitRevisionOf(store.get(transferTasksKey(uid))) === revision ? { uid, revision } : undefined;
    } catch (error) {
      log.warn('无法读取传输恢复标记', error);
      return undefined;
    }
  }

  /** Without an argument it answers the revision that the lists have to carry. */
  private flush(page: ShellPage, writes: unknown): string | boolean {
    const { quitting } = this;
    if (!quitting || quitting.committed || page !== quitting.owner || quitting.uid !== this.needs.getUid())
      return false;
    if (writes === undefined || writes === null) return quitting.revision;
    const store = this.needs.getAppStorage();
    if (!store || store.inMemory || !isListsOf(quitting, writes)) return false;
    try {
      store.writeBatch(writes);
    } catch (error) {
      log.warn('无法提交退出前的传输快照', error);
      return false;
    }
    quitting.committed = true;
    return true;
  }

  private claim(page: ShellPage, revision: unknown): boolean {
    const { offer } = this;
    if (!offer || page !== this.owner || this.quitting) return false;
    this.offer = undefined;
    return offer.uid === this.needs.getUid() && offer.revision === revision;
  }
}

/** Nothing but the lists of this account, whole, and written for this quit. */
function isListsOf({ uid, revision }: QuitRecord, writes: unknown): writes is [string, string | null][] {
  const tasksKey = transferTasksKey(uid);
  let lists: string | undefined;
  const areValid =
    Array.isArray(writes) &&
    writes.every(entry => {
      if (!Array.isArray(entry) || entry.length !== 2) return false;
      const [key, value] = entry;
      if (typeof key !== 'string') return false;
      if (key !== tasksKey)
        return isTransferArchiveKey(tasksKey, key) && (value === null || typeof value === 'string');
      if (typeof value !== 'string' || lists !== undefined) return false;
      lists = value;
      return true;
    });
  return areValid && quitRevisionOf(lists) === revision;
}

function quitRevisionOf(lists: string | undefined): string | undefined {
  try {
    const { quitRevision } = Object(JSON.parse(lists || 'null'));
    return typeof quitRevision === 'string' ? quitRevision : undefined;
  } catch {
    return undefined;
  }
}
