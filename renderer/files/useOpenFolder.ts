import { useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { useDiskController } from '../drive/useDiskController';
import { itemComparison, type SortSpec } from '../fileList/kinds/itemOrder';
import { type DocSubTab, type TypeTab, typeTabFilter } from '../fileList/kinds/typeTabs';
import { useListRows } from '../fileList/rows/useListRows';
import type { FilesNavState } from '../foundation/page/navigationBus';
import { useNewFolder } from './useNewFolder';
import { useRename } from './useRename';
import { useFolderWalk } from './walk/useFolderWalk';

interface OpenFolderOptions {
  tab: TypeTab;
  docSubTab: DocSubTab;
  sort: SortSpec;
  onArrive: (state: FilesNavState) => void;
}

const noItems: DiskItem[] = [];
const idOf = (item: DiskItem) => item.key;

/** The folder that the page shows: its rows, which of them are selected, and which name is being edited. */
export function useOpenFolder({ tab, docSubTab, sort, onArrive }: OpenFolderOptions) {
  const disk = useDiskController();
  const walk = useFolderWalk({ disk, onLeave: () => letGo(), onArrive });
  const dirKey = walk.current?.key ?? '';
  // The tabs stand over the main folder only. Below it, files would be missing and nobody could see why.
  const typeTab = walk.path.length > 1 ? 'all' : tab;
  // The rows of one folder never stand under the path of another.
  const snapshot = disk.snapshot?.dirKey === dirKey && !walk.isArriving ? disk.snapshot : undefined;
  const items = snapshot?.items ?? noItems;

  const includes = useMemo(() => typeTabFilter(typeTab, docSubTab), [typeTab, docSubTab]);
  const view = useMemo(
    () => ({ listKey: dirKey, idOf, includes, compare: itemComparison(sort) }),
    [dirKey, sort, includes],
  );
  const { rows, selection, selectedItems, isOrdering } = useListRows(items, view);

  const newFolder = useNewFolder(disk, walk.path, items);
  const renaming = useRename(disk, items);
  /** Whatever the user was about to do with the rows on screen. */
  const letGo = () => {
    selection.reset();
    newFolder.cancel();
    renaming.cancel();
  };

  return {
    disk,
    walk,
    typeTab,
    rows,
    selection,
    selectedItems,
    newFolder,
    renaming,
    letGo,
    /** More rows are on their way, or wait for their place in the order. */
    isIncomplete: !snapshot || snapshot.hasMore || isOrdering,
    failure: walk.failure,
  };
}
