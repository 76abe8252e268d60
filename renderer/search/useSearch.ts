import { useService } from '../foundation/container/useService';
import { action, methods, useActions } from '../foundation/network/useActions';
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
const shownInList = { skipNetworkCheck: true };

/** What a screen can do with the search. `search` and the like are {run, runOrThrow}. */
export const useSearch = () => useActions(searchActions, useService(searchServiceToken));

const searchActions = (service: SearchService) => ({
  search: action((keyword: string) => {
    void service.searchNotes(keyword).catch(() => {});
    return service.search(keyword);
  }, shownInList),
  ...methods(service, ['loadMore', 'loadMoreNotes'], shownInList),
  addHistory: (keyword: string) => service.addHistory(keyword),
  clearHistory: () => service.clearHistory(),
  removeItems: (keys: string[]) => service.removeItems(keys),
});
