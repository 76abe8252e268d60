import { ListCache } from '../../drive/listing/ListCache';
import { failureText } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import type { ShareDirGroup } from '../records';
import { shareDirActions } from '../shareDirSlice';
import { mapShareDirs } from './mapShareDirs';
import type { ShareDirApi } from './ShareDirApi';
import { ShareDirListFailedError } from './shareDirErrors';

interface ShareDirListNeeds {
  api: Pick<ShareDirApi, 'listShareDirs'>;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
}

const listKey = 'list';

/** The groups that the account belongs to. */
export class ShareDirList {
  private readonly cache = new ListCache<ShareDirGroup>({
    maxEntries: 1,
    ttlMs: 600_000,
    itemKeyExtractor: ({ dirKey }) => dirKey,
  });
  /** Raised when there may be other groups than before: an answer that is on its way doesn't know them. */
  private changes = 0;
  private isOver = false;

  constructor(private readonly needs: ShareDirListNeeds) {}

  /** What is known shows at once. */
  async load(): Promise<ShareDirGroup[]> {
    const { store } = this.needs;
    const { loading, initialized, items } = store.getState().shareDir;
    if (loading) return initialized ? items : [];

    const known = this.cache.get(listKey);
    if (known?.items.length) {
      store.dispatch(shareDirActions.listFulfilled([...known.items]));
      if (this.cache.isStale(listKey)) void this.refreshInBackground();
      return [...known.items];
    }
    store.dispatch(shareDirActions.detailReset());
    store.dispatch(shareDirActions.listStarted());
    try {
      return await this.fetch();
    } catch (cause) {
      if (!this.isOver) store.dispatch(shareDirActions.listRejected({ error: failureText(cause) }));
      throw new ShareDirListFailedError(cause);
    }
  }

  forceRefresh(): Promise<ShareDirGroup[]> {
    this.noteChange();
    return this.load();
  }

  /** Nothing changes when it fails. */
  async refreshInBackground(): Promise<void> {
    await this.fetch().catch(() => {});
  }

  noteChange(): void {
    this.changes += 1;
    this.cache.invalidate(listKey);
  }

  /** What is still under way is for the account before. */
  dispose(): void {
    this.isOver = true;
  }

  private async fetch(): Promise<ShareDirGroup[]> {
    const { changes } = this;
    const groups = mapShareDirs(await this.needs.api.listShareDirs({ loadType: 0 }));
    if (this.isOver) return groups;
    if (changes !== this.changes) return this.fetch();
    this.cache.set(listKey, groups);
    this.needs.store.dispatch(shareDirActions.listFulfilled(groups));
    return groups;
  }
}
