import { useEffect, useLayoutEffect, useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { FileGrid } from '../fileList/controls/FileGrid';
import { FileGridCard } from '../fileList/controls/FileGridCard';
import { FileListRow } from '../fileList/controls/FileListRow';
import { FileTable } from '../fileList/controls/FileTable';
import { ListEnd } from '../fileList/controls/ListEnd';
import { SelectAllCheckbox } from '../fileList/controls/SelectAllCheckbox';
import type { ViewMode } from '../fileList/controls/ViewSwitch';
import { toDiskRow } from '../fileList/kinds/fileRow';
import type { SortSpec } from '../fileList/kinds/itemOrder';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import { useDragAutoScroll } from '../fileList/rows/useDragAutoScroll';
import { useFileList } from '../fileList/rows/useFileList';
import { forItemsOf, type ListRows } from '../fileList/rows/useListRows';
import { indexOfRow, type RowSelection } from '../fileList/rows/useRowSelection';
import { translate } from '../foundation/i18n/i18n';
import { NameField } from '../kit';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
import { isStandIn } from './givenNames';
import type { CategoryView } from './library/useCategoryView';
import type { Dragging } from './useDragging';
import type { Naming } from './useNaming';

export interface FolderListProps {
  rows: ListRows<DiskItem>;
  /** What the rows are of, when it isn't the open folder. */
  category?: CategoryView;
  /** More rows are on their way: nobody can select them all yet. */
  isIncomplete: boolean;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  selection: RowSelection;
  /** Of the rows that are there: others may have been deleted elsewhere. */
  selectedItems: readonly DiskItem[];
  naming: Naming;
  /** The keys of what is being deleted or moved away. */
  leaving: ReadonlySet<string>;
  /** And of what was cut. */
  cutKeys?: ReadonlySet<string>;
  dragging: Dragging;
  resetKey: string;
  /** The folder in it that the user has just come out of. */
  leftFolder?: string;
  /** Somebody has clicked on it, and may open it next. */
  onClick: (item: DiskItem) => void;
  onOpen: (item: DiskItem) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function FolderList(props: FolderListProps) {
  const { rows, viewMode, selection, naming, dragging } = props;
  const { selected, toggle, click } = selection;
  const isGrid = viewMode === 'grid';
  const forItem = forItemsOf(rows);
  const {
    listProps: list,
    start,
    end,
    scrollToRow,
    chooseRow,
  } = useFileList({
    rows,
    selection,
    isGrid,
    resetKey: `${props.resetKey}|${viewMode}`,
    startId: props.leftFolder,
    onClick: forItem(props.onClick),
    onOpen: forItem(props.onOpen),
    onMenu: props.onMenu,
  });

  const listProps = { ...list, bodyEvents: { ...list.bodyEvents, ...dragging.events } };
  useDragAutoScroll(list.bodyRef, dragging.isOwn);

  const { editedId, namedId, idOf } = naming;
  useLayoutEffect(() => (editedId === undefined ? undefined : () => chooseRow(editedId)), [editedId]);
  // With its name a row may take another place. In between the user may scroll away.
  const namedPlace = namedId === undefined ? -1 : indexOfRow(rows, namedId);
  useEffect(() => {
    if (namedPlace >= 0) scrollToRow(namedPlace, 'nearest');
  }, [namedId, namedPlace]);

  // Cards tell by a click on their box which one a range begins with.
  const pick = useMemo(
    () => (id: string) => click(id, { ctrlKey: true, metaKey: false, shiftKey: false }),
    [click],
  );
  const entry = { onToggle: isGrid ? pick : toggle };
  const openProgressOf = useOpenProgress();
  const Entry = isGrid ? FileGridCard : FileListRow;
  const bounds = useDayBounds();

  const entries = Array.from({ length: end - start }, (_, offset) => {
    const item = rows.itemAt(start + offset);
    const id = idOf(item);
    const name = item.name || translate('新建文件夹');
    return (
      <Entry
        key={id}
        {...entry}
        {...toDiskRow(item, undefined, bounds)}
        id={id}
        name={name}
        selected={selected.has(id)}
        progressSlot={openProgressOf(item.key)}
        dimmed={props.leaving.has(item.key) || props.cutKeys?.has(item.key)}
        dropHighlight={item === dragging.target}
        draggable={(isGrid || selected.has(id)) && id !== editedId && !isStandIn(item)}
        nameField={
          id === editedId && (
            <NameField
              value={name}
              label={item.name ? translate('重命名') : translate('新建文件夹')}
              select={item.isDir ? 'all' : 'stem'}
              size={isGrid ? 'small' : undefined}
              draft={naming.draft}
              onCommit={naming.commit}
              onCancel={naming.cancel}
            />
          )
        }
      />
    );
  });

  const { category } = props;
  const listEnd = category && (
    <ListEnd {...category} count={rows.count} onMore={category.loadMore} onRetry={category.loadMore} />
  );

  if (isGrid) {
    return (
      <FileGrid {...listProps} end={listEnd}>
        {entries}
      </FileGrid>
    );
  }
  return (
    <FileTable
      {...listProps}
      end={listEnd}
      sort={props.sort}
      onSortChange={props.onSortChange}
      selectAllSlot={
        !props.isIncomplete && (
          <SelectAllCheckbox
            total={rows.count}
            selectedCount={props.selectedItems.length}
            onToggle={selection.setAll}
          />
        )
      }
    >
      {entries}
    </FileTable>
  );
}
