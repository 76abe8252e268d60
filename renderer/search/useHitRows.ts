import { useEffect, useMemo } from 'react';
import { useListRows } from '../fileList/rows/useListRows';
import type { SearchHit } from './records';
import {
  useNoteSearchItems,
  useNoteSearchStatus,
  useSearch,
  useSearchError,
  useSearchItems,
  useSearchKeyword,
  useSearchStatus,
} from './useSearch';

const idOf = ({ key }: SearchHit) => key;
/** The service knows which hits are best. */
const inOrder = () => 0;
export const isFile = ({ type }: SearchHit) => type !== 'note';

export type HitRows = ReturnType<typeof useHitRows>;

/** What was found, notes last, and which of it is selected. */
export function useHitRows() {
  const files = useSearchItems();
  const notes = useNoteSearchItems();
  const keyword = useSearchKeyword();
  const status = useSearchStatus();
  const noteStatus = useNoteSearchStatus();
  const { search } = useSearch();

  const hits = useMemo(() => [...files, ...notes], [files, notes]);
  const view = useMemo(() => ({ listKey: keyword, compare: inOrder }), [keyword]);
  const { rows, selection, selectedItems, clearSelection } = useListRows(hits, idOf, view);
  const { reset, set } = selection;
  useEffect(() => reset(), [keyword, reset]);
  const selectedFiles = selectedItems.filter(isFile).length;

  return {
    keyword,
    status,
    isSearching: status === 'loading' || noteStatus === 'loading',
    error: useSearchError(),
    rows,
    fileCount: files.length,
    selection,
    selectedHits: selectedItems,
    selectedFiles,
    isAllSelected: files.length > 0 && selectedFiles === files.length,
    clearSelection,
    /** Few actions are for notes. */
    selectAll: (isSelected: boolean) => set(new Set(isSelected ? files.map(idOf) : [])),
    refresh: async () => {
      if (keyword) await search.run(keyword);
    },
  };
}
