import { useMemo } from 'react';
import { BatchActionBar } from '../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../fileList/controls/Breadcrumb';
import { ListContent } from '../fileList/controls/ListContent';
import { PageHeader } from '../fileList/controls/PageHeader';
import { SortMenu } from '../fileList/controls/SortMenu';
import { ViewSwitch } from '../fileList/controls/ViewSwitch';
import { fileKeysOf, pageMenuOf } from '../fileList/fileMenus';
import { itemComparison, type SortSpec } from '../fileList/kinds/itemOrder';
import { useSortPreference, useViewModePreference } from '../fileList/preferences';
import { itemsIn, useListRows } from '../fileList/rows/useListRows';
import { usePageShortcuts } from '../fileList/rows/usePageShortcuts';
import { usePageMenu } from '../fileList/usePageMenu';
import { sortFields } from '../files/sortFields';
import { translate } from '../foundation/i18n/i18n';
import { useRefreshShortcut } from '../foundation/page/useRefreshShortcut';
import { usePreview } from '../preview/usePreview';
import { FavoriteList } from './FavoriteList';
import { favoriteMenusOf } from './favoriteMenus';
import { useFavoriteActions } from './useFavoriteActions';
import { type Favorite, useFavoriteList } from './useFavoriteList';
import './FilesFavoritePage.css';

/** A file may lie in two folders. */
const idOf = ({ key, parentKey }: Favorite) => `${key}:${parentKey}`;

/** By time means the time of marking. */
function favoriteComparison(sort: SortSpec): (a: Favorite, b: Favorite) => number {
  if (sort.sortBy !== 'modifyTime') return itemComparison(sort);
  const direction = sort.sortDir === 'asc' ? 1 : -1;
  return (a, b) => direction * (a.starTime - b.starTime);
}

/** The files that the user has marked, from all folders. */
export function FilesFavoritePage() {
  const [viewMode, setViewMode] = useViewModePreference('pref:files-favorite:view-mode');
  const [sort, setSort] = useSortPreference('pref:files-favorite:sort', sortFields);

  const list = useFavoriteList();
  const view = useMemo(() => ({ listKey: 'favorites', compare: favoriteComparison(sort) }), [sort]);
  const { rows, selection, selectedItems, clearSelection } = useListRows(list.items, idOf, view);
  const { openMenu, pageEvents, menuOf } = usePageMenu(selection);
  const refresh = useRefreshShortcut(() => void list.load());

  const { previewFile, prelaunchPlayer, preview } = usePreview();
  const open = (item: Favorite) => void previewFile(item, () => itemsIn(rows));
  const { actions, dialogs, leaving, unfavorite } = useFavoriteActions({
    selected: selectedItems,
    gathered: list.gathered,
    refresh: list.load,
    clearSelection,
    onOpen: item => open(item as Favorite),
  });
  const menus = favoriteMenusOf(actions);

  usePageShortcuts({
    ...fileKeysOf(actions, selectedItems.length),
    onSelectAll: () => selection.setAll(true),
  });

  return (
    <div className="favorites-page" {...pageEvents}>
      <PageHeader
        titleSlot={<Breadcrumb items={[{ key: 'root', label: translate('收藏夹') }]} />}
        actionsSlot={
          <>
            {viewMode === 'grid' && <SortMenu sort={sort} onChange={setSort} />}
            <ViewSwitch mode={viewMode} onChange={setViewMode} />
          </>
        }
      />
      <ListContent
        count={rows.count}
        isLoading={list.isLoading}
        failure={list.failure}
        empty={{ title: translate('暂无收藏'), hint: translate('收藏文件后会显示在这里') }}
        onRetry={list.load}
      >
        <FavoriteList
          rows={rows}
          selection={selection}
          selectedCount={selectedItems.length}
          viewMode={viewMode}
          sort={sort}
          onSortChange={setSort}
          leaving={leaving}
          onClick={prelaunchPlayer}
          onOpen={open}
          onUnfavorite={item => void unfavorite([item])}
          onMenu={openMenu}
        />
      </ListContent>
      <BatchActionBar
        selectedCount={selectedItems.length}
        selectAll={selectedItems.length === rows.count}
        onSelectAllChange={selection.setAll}
        onCancel={selection.clear}
        actions={menus.bar}
        moreActions={menus.more}
      />
      {menuOf(selectedItems.length ? menus.selection : pageMenuOf({ refresh }))}
      {preview}
      {dialogs}
    </div>
  );
}
