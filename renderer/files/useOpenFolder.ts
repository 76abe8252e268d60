import { useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { DirSnapshot } from '../drive/records';
import { useDiskController } from '../drive/useDiskController';
import type { ListFailure } from '../fileList/controls/ListContent';
import { itemComparison, type SortSpec } from '../fileList/kinds/itemOrder';
import { type DocSubTab, libraryViewKeyOf, type TypeTab, typeTabFilter } from '../fileList/kinds/typeTabs';
import { useListRows } from '../fileList/rows/useListRows';
import { translate } from '../foundation/i18n/i18n';
import type { FilesNavState } from '../foundation/page/navigationBus';
import { attempt } from '../kit/message/attempt';
import { type CategoryView, useCategoryView } from './library/useCategoryView';
import { useNaming } from './useNaming';
import { useOpenFolderItem } from './useOpenFolderItem';
import { useFolderWalk } from './walk/useFolderWalk';

interface OpenFolderOptions {
  tab: TypeTab;
  docSubTab: DocSubTab;
  sort: SortSpec;
  onArrive: (state: FilesNavState) => void;
}

export type OpenFolder = ReturnType<typeof useOpenFolder>;

const noItems: DiskItem[] = [];

/** A folder that is being made lies elsewhere. */
const isFile = ({ isDir }: Pick<DiskItem, 'isDir'>) => !isDir;

/** A new folder stands where it can be seen until it has a name, and with that a place. */
const namelessFirst =
  (compare: (a: DiskItem, b: DiskItem) => number) =>
  (a: DiskItem, b: DiskItem): number =>
    Number(!b.name) - Number(!a.name) || compare(a, b);

/**
 * The folder that the page shows: its rows, which of them are selected, and which name is being edited. Some tabs show
 * files of a kind from all folders instead.
 */
export function useOpenFolder({ tab, docSubTab, sort, onArrive }: OpenFolderOptions) {
  const disk = useDiskController();
  const walk = useFolderWalk({ disk, onLeave: () => letGo(), onArrive });
  const dirKey = walk.current?.key ?? '';
  // The tabs stand over the main folder only. Below it, files would be missing and nobody could see why.
  const typeTab = walk.path.length > 1 ? 'all' : tab;
  const category = useCategoryView(libraryViewKeyOf(typeTab, docSubTab));
  // The rows of one folder never stand under the path of another.
  const snapshot = disk.snapshot?.dirKey === dirKey && !walk.isArriving ? disk.snapshot : undefined;
  const place = [dirKey, typeTab, docSubTab].join('|');
  const naming = useNaming({
    disk,
    place,
    path: walk.path,
    listed: category?.items ?? snapshot?.items ?? noItems,
    // The next key is about the new folder, not about what was chosen before.
    onNewFolder: id => selection.offer(id),
    onAnswer(item, name, isTaken) {
      if (isTaken) category?.gathered.renamed(item, name);
      else category?.refresh().catch(() => {});
    },
  });
  const { items, idOf } = naming;

  const listKey = category?.viewKey ?? dirKey;
  const isCategory = category !== undefined;
  const includes = useMemo(
    () => (isCategory ? isFile : typeTabFilter(typeTab, docSubTab)),
    [isCategory, typeTab, docSubTab],
  );
  const view = useMemo(
    () => ({ listKey, includes, compare: namelessFirst(itemComparison(sort)) }),
    [listKey, sort, includes],
  );
  const { rows, selection, selectedItems, clearSelection, isOrdering } = useListRows(items, idOf, view);

  const openFolder = useOpenFolderItem({
    naming,
    selection,
    selectedItems,
    enter: ({ key, name }) => walk.enter({ key, name }),
  });

  /** More rows are on their way, or wait for their place in the order. */
  const isIncomplete = isOrdering || (category ? !category.isInitialized : !snapshot || snapshot.hasMore);
  const failure = category ? failureOf(category) : (walk.failure ?? unreadFailure(snapshot));

  /** Whatever the user was about to do with the rows on screen. */
  const letGo = () => {
    selection.reset();
    naming.cancel();
  };

  return {
    path: walk.path,
    jumpTo: walk.jumpTo,
    typeTab,
    /** What the rows are of. */
    place,
    rows,
    selection: {
      ...selection,
      setAll(isSelected: boolean): void {
        if (!isSelected || !isIncomplete) selection.setAll(isSelected);
      },
    },
    selectedItems,
    /** For whatever is done with them. */
    files: {
      path: walk.path,
      isNarrowed: typeTab !== 'all',
      selected: selectedItems,
      gathered: category?.gathered,
      hasFavorites: !category,
      refresh: () => (category ? category.refresh() : disk.refresh.run()).catch(() => {}),
      clearSelection,
    },
    naming,
    openFolder,
    letGo,
    isIncomplete,
    /** The rows aren't all that the folder holds now, and the rest is on its way. */
    isPart: !category && Boolean(snapshot?.hasMore || snapshot?.isChanging),
    isChanging: snapshot?.isChanging,
    category,
    failure,
    /** For the user, who is told when it fails. */
    async refresh(): Promise<void> {
      if (!(await walk.askForAccount())) return;
      // Rows stay on screen when they can't be refreshed, and only a notice tells it.
      if (failure && rows.count === 0 && !snapshot?.isChanging) await (category ?? walk).listAgain();
      else await attempt(() => (category ? category.refresh() : disk.refresh.runOrThrow()));
    },
  };
}

/** Below rows, the end of the list tells it. */
const unreadFailure = (snapshot: DirSnapshot | undefined): ListFailure | undefined =>
  snapshot?.isChanging && !snapshot.items.length
    ? { message: translate('目录正在变化，请稍后重试') }
    : undefined;

/** The end of a list tells by itself why it doesn't go on. */
const failureOf = ({ isInitialized, error }: CategoryView): ListFailure | undefined =>
  isInitialized || error === undefined ? undefined : { message: error };
