import { useMemo } from 'react';
import { useService } from '../foundation/container/useService';
import { useAsyncAction } from '../foundation/network/useAsyncAction';
import { useAppSelector } from '../foundation/store/appState';
import { type SearchService, searchServiceToken } from './SearchService';

export const useSearchStatus = () => useAppSelector(state => state.search.status);
export const useSearchItems = () => useAppSelector(state => state.search.items);
export const useSearchKeyword = () => useAppSelector(state => state.search.keyword);
export const useSearchHistory = () => useAppSelector(state => state.search.history);
export const useSearchTotal = () => useAppSelector(state => state.search.total);
export const useSearchError = () => useAppSelector(state => state.search.error);
export const useNoteSearchStatus = () => useAppSelector(state => state.search.noteStatus);
export const useNoteSearchItems = () => useAppSelector(state => state.search.noteItems);
export const useNoteSearchTotal = () => useAppSelector(state => state.search.noteTotal);

/** The lists show what failed, also that there is no network. */
const shownInList = { trackState: false, skipNetworkCheck: true };

/** What a screen can do with the search. `search` and the like are {run, runOrThrow}. */
export function useSearch() {
  const service = useService(searchServiceToken);
  const calls = useMemo(() => searchCalls(service), [service]);
  const search = useAsyncAction(calls.search, shownInList);
  const loadMore = useAsyncAction(calls.loadMore, shownInList);
  const loadMoreNotes = useAsyncAction(calls.loadMoreNotes, shownInList);
  return useMemo(
    () => ({ ...calls, search, loadMore, loadMoreNotes }),
    [calls, search, loadMore, loadMoreNotes],
  );
}

const searchCalls = (service: SearchService) => ({
  search(keyword: string) {
    void service.searchNotes(keyword).catch(() => {});
    return service.search(keyword);
  },
  loadMore: () => service.loadMore(),
  loadMoreNotes: () => service.loadMoreNotes(),
  addHistory: (keyword: string) => service.addHistory(keyword),
  clearHistory: () => service.clearHistory(),
  removeItems: (keys: string[]) => service.removeItems(keys),
});
