import { useEffect, useMemo } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import type { GatheredList } from '../../drive/SelectedFiles';
import type { LibraryFile } from '../../fileList/kinds/LibraryFile';
import type { LibraryViewKey } from '../../fileList/kinds/typeTabs';
import { useService } from '../../foundation/container/useService';
import { useRetries } from '../../foundation/network/useRetries';
import { useIsActivePage } from '../../foundation/page/activePage';
import { useAppSelector } from '../../foundation/store/appState';
import { libraryServiceToken } from './LibraryService';
import { libraryFileToDiskItem } from './toLibraryFile';

export type CategoryView = NonNullable<ReturnType<typeof useCategoryView>>;

/** The same file stays the same item, so that a longer list is put in order quickly. */
const itemsOfFiles = new WeakMap<LibraryFile, DiskItem>();

function itemOf(file: LibraryFile): DiskItem {
  const item = itemsOfFiles.get(file) ?? libraryFileToDiskItem(file);
  itemsOfFiles.set(file, item);
  return item;
}

/** The files of a kind from all folders, as far as they are listed. Nothing without a view. */
export function useCategoryView(viewKey: LibraryViewKey | undefined) {
  const library = useService(libraryServiceToken);
  const view = useAppSelector(state => (viewKey ? state.library.views[viewKey] : undefined));
  const files = view?.items;
  const items = useMemo(() => files?.map(itemOf) ?? [], [files]);

  useEffect(() => {
    // The screen learns of a failure from the store.
    if (viewKey) library.listView(viewKey).catch(() => {});
  }, [library, viewKey]);

  // Nobody sees the end of a list without rows, which asks for the next page otherwise.
  const isUsedUp = view?.initialized && !view.finished && !view.items.length && view.error === undefined;
  useEffect(() => {
    if (viewKey && isUsedUp) library.loadMore(viewKey).catch(() => {});
  }, [library, viewKey, isUsedUp]);

  const calls = useMemo(() => {
    if (!viewKey) return undefined;
    const gathered: GatheredList = {
      removed: items => library.removeItems(viewKey, keysOf(items)),
      moved(items, pdirKey) {
        for (const { key } of items) library.patchItem(viewKey, key, { pdirKey, ppdirKey: '' });
      },
      renamed: ({ key }, filename) => library.patchItem(viewKey, key, { filename }),
    };
    return {
      viewKey,
      gathered,
      refresh: () => library.refreshView(viewKey),
      listAgain: () => library.listView(viewKey).catch(() => {}),
      loadMore: () => void library.loadMore(viewKey).catch(() => {}),
    };
  }, [library, viewKey]);

  const state = view?.loading ? 'other' : view?.error === undefined ? 'done' : 'failed';
  const retry = view?.initialized ? calls?.loadMore : calls?.listAgain;
  useRetries(useIsActivePage() ? state : 'other', () => retry?.());

  if (!calls) return undefined;
  return {
    ...calls,
    items,
    isInitialized: Boolean(view?.initialized && !isUsedUp),
    isLoading: view?.loading ?? true,
    isFinished: view?.finished ?? false,
    error: view?.error,
  };
}

const keysOf = (items: readonly DiskItem[]) => items.map(({ key }) => key);
