import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { createServiceToken } from '../foundation/container/ServiceContainer';
import type { AppStore } from '../foundation/store/appState';
import { HitList } from './HitList';
import type { SearchHit } from './records';
import type { SearchApi } from './SearchApi';
import { SearchHistory } from './SearchHistory';
import { searchActions as actions } from './searchSlice';

export interface SearchServiceNeeds {
  api: SearchApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  storage: Pick<UserScopedStorage, 'getString' | 'setString'>;
}

export const searchServiceToken = createServiceToken<SearchService>('SearchService');

/** Searches the whole drive, and the notes beside it, for one keyword. The store's `search` slice has what was found. */
export class SearchService {
  private readonly files: HitList;
  private readonly notes: HitList;
  private readonly history: SearchHistory;

  constructor(private readonly needs: SearchServiceNeeds) {
    const { api, store, storage } = needs;
    const { dispatch } = store;
    const listed = () => store.getState().search;
    this.files = new HitList({
      ask: query => api.searchByKeyword(query),
      listed,
      show: {
        searching: keyword => dispatch(actions.setSearching({ keyword })),
        results: page => dispatch(actions.setResults(page)),
        loadingMore: isLoading => dispatch(isLoading ? actions.setLoadingMore() : actions.clearLoadingMore()),
        more: page => dispatch(actions.appendResults(page)),
        error: error => dispatch(actions.setError({ error })),
      },
    });
    this.notes = new HitList({
      ask: query => api.searchNotes(query),
      listed: () => {
        const { keyword, noteStatus, noteHasMore, noteServerContext, noteLoadingMore } = listed();
        return {
          keyword,
          status: noteStatus,
          hasMore: noteHasMore,
          serverContext: noteServerContext,
          loadingMore: noteLoadingMore,
        };
      },
      show: {
        searching: keyword => dispatch(actions.setNoteSearching({ keyword })),
        results: page => dispatch(actions.setNoteResults(page)),
        loadingMore: isLoading =>
          dispatch(isLoading ? actions.setNoteLoadingMore() : actions.clearNoteLoadingMore()),
        more: page => dispatch(actions.appendNoteResults(page)),
        error: error => dispatch(actions.setNoteError({ error })),
      },
    });
    this.history = new SearchHistory(storage);
    this.showHistory(this.history.read());
  }

  search(keyword: string): Promise<SearchHit[]> {
    return this.files.search(keyword);
  }

  loadMore(): Promise<SearchHit[]> {
    return this.files.loadMore();
  }

  searchNotes(keyword: string): Promise<SearchHit[]> {
    return this.notes.search(keyword);
  }

  loadMoreNotes(): Promise<SearchHit[]> {
    return this.notes.loadMore();
  }

  removeItems(keys: string[]): void {
    this.needs.store.dispatch(actions.removeItems({ keys }));
  }

  getHistory(): string[] {
    return this.history.read();
  }

  addHistory(keyword: string): void {
    const text = keyword.trim();
    if (text) this.showHistory(this.history.add(text));
  }

  /** For files and folders that lie in the safe box now. */
  forgetNames(names: readonly string[]): void {
    this.showHistory(this.history.forget(names));
  }

  clearHistory(): void {
    this.showHistory(this.history.clear());
  }

  private showHistory(history: string[]): void {
    this.needs.store.dispatch(actions.setHistory({ history }));
  }
}
