import { FileGrid } from '../fileList/controls/FileGrid';
import { FileGridCard } from '../fileList/controls/FileGridCard';
import { FileListRow } from '../fileList/controls/FileListRow';
import { FileTable } from '../fileList/controls/FileTable';
import { SelectAllCheckbox } from '../fileList/controls/SelectAllCheckbox';
import type { ViewMode } from '../fileList/controls/ViewSwitch';
import { toDiskRow } from '../fileList/kinds/fileRow';
import type { SortSpec } from '../fileList/kinds/itemOrder';
import { formatListDateTime } from '../fileList/kinds/listTime';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import { useFileList } from '../fileList/rows/useFileList';
import { forItemsOf, type ListRows } from '../fileList/rows/useListRows';
import type { RowSelection } from '../fileList/rows/useRowSelection';
import { translate } from '../foundation/i18n/i18n';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
import type { Favorite } from './useFavoriteList';

interface FavoriteListProps {
  rows: ListRows<Favorite>;
  selection: RowSelection;
  selectedCount: number;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  /** The keys of what is being deleted or moved. */
  leaving: ReadonlySet<string>;
  /** Somebody has clicked on it, and may open it next. */
  onClick: (item: Favorite) => void;
  onOpen: (item: Favorite) => void;
  onUnfavorite: (item: Favorite) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function FavoriteList(props: FavoriteListProps) {
  const { rows, selection, selectedCount, viewMode, leaving } = props;
  const isGrid = viewMode === 'grid';
  const forItem = forItemsOf(rows);
  const { listProps, start, end } = useFileList({
    rows,
    selection,
    isGrid,
    resetKey: viewMode,
    onClick: forItem(props.onClick),
    onOpen: forItem(props.onOpen),
    onMenu: props.onMenu,
  });
  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  const { selected, toggle, click } = selection;
  const entries = Array.from({ length: end - start }, (_, offset) => {
    const item = rows.itemAt(start + offset);
    const { key, starTime } = item;
    const entry = {
      ...toDiskRow(item, undefined, bounds),
      selected: selected.has(key),
      dimmed: leaving.has(key),
      progressSlot: openProgressOf(key),
    };
    // Cards tell by a click on their box which one a range begins with.
    return isGrid ? (
      <FileGridCard key={key} {...entry} onToggle={id => click(id, { ctrlKey: true })} />
    ) : (
      <FileListRow
        key={key}
        {...entry}
        timeText={starTime ? formatListDateTime(starTime, bounds) : ''}
        favorited
        onToggle={toggle}
        onFavorite={forItem(props.onUnfavorite)}
      />
    );
  });

  if (isGrid) return <FileGrid {...listProps}>{entries}</FileGrid>;
  return (
    <FileTable
      {...listProps}
      headerLabels={{ modifyTime: translate('收藏时间') }}
      sort={props.sort}
      onSortChange={props.onSortChange}
      selectAllSlot={
        <SelectAllCheckbox total={rows.count} selectedCount={selectedCount} onToggle={selection.setAll} />
      }
    >
      {entries}
    </FileTable>
  );
}
