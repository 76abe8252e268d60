import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { failureClass } from '../../foundation/errors';
import type { AppStore } from '../../foundation/store/appState';
import type { CollectionApi } from './CollectionApi';
import { collectionActions } from './collectionSlice';
import { mapCollectionItem } from './mapCollectionItem';
import type { CollectionItem } from './records';

export class CollectionListFailedError extends failureClass(
  'CollectionListFailedError',
  'collection/list_failed',
  '收藏列表请求失败',
) {}

const collectionPageSize = 20;

export const collectionServiceToken = createServiceToken<CollectionService>('CollectionService');

/** What the account has saved from elsewhere, page by page, in the store's `collection` slice. */
export class CollectionService {
  /** Raised whenever the list begins anew: pages of the one before are dropped. */
  private turn = 0;

  constructor(
    private readonly needs: {
      api: Pick<CollectionApi, 'listCollections'>;
      store: Pick<AppStore, 'dispatch' | 'getState'>;
    },
  ) {}

  async loadCollections(): Promise<CollectionItem[]> {
    this.turn += 1;
    this.needs.store.dispatch(collectionActions.reset());
    return this.fetchPage(0);
  }

  async loadMore(): Promise<CollectionItem[]> {
    const { finished, loading, offset } = this.needs.store.getState().collection;
    return finished || loading ? [] : this.fetchPage(offset);
  }

  /** What is on its way is for the account before. */
  dispose(): void {
    this.turn += 1;
  }

  private async fetchPage(offset: number): Promise<CollectionItem[]> {
    const { api, store } = this.needs;
    const { turn } = this;
    store.dispatch(collectionActions.setLoading(true));
    store.dispatch(collectionActions.setError(null));
    try {
      const { rawItems, finishFlag } = await api.listCollections({ count: collectionPageSize, offset });
      if (turn !== this.turn) return [];
      const items = rawItems.map(mapCollectionItem);
      store.dispatch(collectionActions.appendItems({ items, finishFlag, nextOffset: offset + items.length }));
      return items;
    } catch (cause) {
      const error = new CollectionListFailedError(cause);
      if (turn === this.turn) store.dispatch(collectionActions.setError(error.message));
      throw error;
    } finally {
      if (turn === this.turn) store.dispatch(collectionActions.setLoading(false));
    }
  }
}
