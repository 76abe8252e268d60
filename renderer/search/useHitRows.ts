import { useEffect, useMemo } from 'react';
import { useListRows } from '../fileList/rows/useListRows';
import { translate } from '../foundation/i18n/i18n';
import { useAppSelector } from '../foundation/store/appState';
import { hitIdOf, type SearchHit } from './records';
import { useSearch } from './useSearch';

/** The service knows which hits are best. */
const inOrder = () => 0;
export const isFile = ({ type }: SearchHit) => type !== 'note';

export type HitRows = ReturnType<typeof useHitRows>;

/** What was found, notes last, and which of it is selected. */
export function useHitRows() {
  const found = useAppSelector(state => state.search);
  const { keyword, status, items: files, noteItems: notes } = found;
  const { search, loadMore, loadMoreNotes } = useSearch();

  const hits = useMemo(() => [...files, ...notes], [files, notes]);
  const view = useMemo(() => ({ listKey: keyword, compare: inOrder }), [keyword]);
  const { rows, selection, selectedItems, clearSelection } = useListRows(hits, hitIdOf, view);
  const { reset, set } = selection;
  useEffect(() => reset(), [keyword, reset]);
  const selectedFiles = selectedItems.filter(isFile).length;

  const isSearching = status === 'loading' || found.noteStatus === 'loading';
  const isLoading = isSearching || found.loadingMore || found.noteLoadingMore;
  const hasFailed = status === 'error';
  return {
    keyword,
    /** Nobody has asked yet, or there is no answer. */
    isLoading: isLoading || status === 'idle',
    isFinished: !isLoading && !hasFailed && !found.hasMore && !found.noteHasMore,
    error: hasFailed ? found.error || translate('搜索失败，请重试') : undefined,
    rows,
    fileCount: files.length,
    /** Few actions are for notes, so all are all files. */
    selection: {
      ...selection,
      setAll: (isSelected: boolean) => set(new Set(isSelected ? files.map(hitIdOf) : [])),
    },
    selectedHits: selectedItems,
    selectedFiles,
    clearSelection,
    loadMore(): void {
      void loadMore.run();
      void loadMoreNotes.run();
    },
    refresh: async () => {
      if (keyword) await search.run(keyword);
    },
  };
}
