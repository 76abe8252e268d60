import {
  type HTMLAttributes,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useMemo,
} from 'react';
import { isOnlineDoc } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { NameField } from '../kit';
import { FileGrid } from './controls/FileGrid';
import { FileGridCard } from './controls/FileGridCard';
import { FileListRow, type FileListRowProps } from './controls/FileListRow';
import { FileTable, type FileTableProps } from './controls/FileTable';
import { SelectAllCheckbox } from './controls/SelectAllCheckbox';
import type { ViewMode } from './controls/ViewSwitch';
import type { FileRow } from './kinds/fileRow';
import { ListStatus } from './rows/ListStatus';
import { useDragAutoScroll } from './rows/useDragAutoScroll';
import { useFileList } from './rows/useFileList';
import { forItemsOf, type ListRows } from './rows/useListRows';
import { indexOfRow, type RowSelection } from './rows/useRowSelection';
import { useSteady } from './useSteady';

/** What a row or card shows. They are drawn again only when something of it changes, so nothing is made anew here. */
type FileEntry = Omit<
  FileListRowProps,
  'id' | 'selected' | 'columns' | 'nameField' | 'onToggle' | 'onFavorite'
>;

/** The names of a list that are edited in their rows. */
interface RowNaming<Item> {
  editedId: string | undefined;
  /** The row whose new name the service is busy with. */
  savedId?: string;
  /** What the field is for, when it isn't another name. */
  label?: string;
  draft: RefObject<string | undefined>;
  commit: (item: Item, name: string) => void;
  cancel: () => void;
}

interface FileViewProps<Item>
  extends Pick<FileTableProps, 'columns' | 'headerLabels' | 'sort' | 'onSortChange'> {
  rows: ListRows<Item>;
  selection: RowSelection;
  selectedCount: number;
  /** How many `selection.setAll` selects; by default all rows. */
  selectableCount?: number;
  /** Rows, unless it says cards. */
  viewMode?: ViewMode;
  entryOf: (item: Item) => FileEntry;
  /** Another place, which begins at its top. */
  place?: string;
  /** Where keys begin; by default in the first row. */
  startId?: string;
  naming?: RowNaming<Item>;
  /** Where things can be dragged into the files. */
  dragging?: { isOwn: boolean; events: HTMLAttributes<HTMLElement> };
  /** More rows come when somebody scrolls on. */
  hasMore?: boolean;
  /** More rows are on their way: nobody can select them all yet. */
  isIncomplete?: boolean;
  /** Stands below the last row. */
  end?: ReactNode;
  /** Somebody has clicked on it, and may open it next. */
  onClick?: (item: Item) => void;
  onOpen: (item: Item) => void;
  onMenu: (position: { x: number; y: number }) => void;
  /** Without it there are no stars. */
  onFavorite?: (item: Item) => void;
}

/** Files as rows or as cards, with all that pointer and keys do there. */
export const FileView = <Item,>(props: FileViewProps<Item>) => (
  <>
    <FileEntries {...props} />
    <ListStatus
      key={props.place}
      count={props.rows.count}
      isIncomplete={props.isIncomplete}
      selected={props.selection.selected}
    />
  </>
);

const hasEnding = ({ fileTypeKind, ext: fileType }: Pick<FileRow, 'fileTypeKind' | 'ext'>) =>
  fileTypeKind !== 'folder' && !isOnlineDoc({ isDir: false, fileType });

function FileEntries<Item>({ rows, selection, viewMode = 'list', ...props }: FileViewProps<Item>) {
  const { columns, naming, dragging, hasMore, onFavorite } = props;
  const isGrid = viewMode === 'grid';
  const forItem = forItemsOf(rows);
  const { listProps, cardColumns, start, end, scrollToRow, chooseRow } = useFileList({
    rows,
    selection,
    isGrid,
    resetKey: `${props.place}|${viewMode}`,
    startId: props.startId,
    onClick: props.onClick && forItem(props.onClick),
    onOpen: forItem(props.onOpen),
    onMenu: props.onMenu,
  });
  const { bodyRef, bodyEvents } = listProps;
  useDragAutoScroll(bodyRef, dragging?.isOwn ?? false);

  const editedId = naming?.editedId;
  useLayoutEffect(() => (editedId === undefined ? undefined : () => chooseRow(editedId)), [editedId]);
  // With its name a row may take another place. In between the user may scroll away.
  const namedId = editedId ?? naming?.savedId;
  const namedPlace = namedId === undefined ? -1 : indexOfRow(rows, namedId);
  useEffect(() => {
    if (namedPlace >= 0) scrollToRow(namedPlace, 'nearest');
  }, [namedId, namedPlace]);

  const { selected, toggle, click } = selection;
  // Cards tell by a click on their box which one a range begins with.
  const pick = useMemo(() => (id: string) => click(id, { ctrlKey: true }), [click]);
  const favorite = useSteady(forItem(item => onFavorite?.(item)));
  const Entry = isGrid ? FileGridCard : FileListRow;
  const entries = Array.from({ length: end - start }, (_, offset) => {
    const index = start + offset;
    const id = rows.idAt(index);
    const item = rows.itemAt(index);
    const entry = props.entryOf(item);
    return (
      <Entry
        key={id}
        columns={columns}
        {...entry}
        id={id}
        rowIndex={Math.floor(index / cardColumns) + (isGrid ? 1 : 2)}
        columnIndex={isGrid ? (index % cardColumns) + 1 : undefined}
        selected={selected.has(id)}
        nameField={
          naming &&
          id === editedId && (
            <NameField
              value={entry.name}
              label={naming.label ?? translate('重命名')}
              select={hasEnding(entry) ? 'stem' : 'all'}
              size={isGrid ? 'small' : undefined}
              draft={naming.draft}
              onCommit={name => naming.commit(item, name)}
              onCancel={naming.cancel}
            />
          )
        }
        onToggle={isGrid ? pick : toggle}
        onFavorite={onFavorite && favorite}
      />
    );
  });

  const body = {
    ...listProps,
    bodyEvents: { ...bodyEvents, ...dragging?.events },
    rowCount: Math.ceil(rows.count / cardColumns),
    end: props.end,
  };
  if (isGrid) {
    return (
      <FileGrid {...body} columnCount={cardColumns}>
        {entries}
      </FileGrid>
    );
  }
  return (
    <FileTable
      {...body}
      columns={columns}
      headerLabels={props.headerLabels}
      sort={props.sort}
      onSortChange={props.onSortChange}
      selectAllSlot={
        !props.isIncomplete && (
          <SelectAllCheckbox
            total={props.selectableCount ?? rows.count}
            selectedCount={props.selectedCount}
            hasMore={hasMore}
            onToggle={selection.setAll}
          />
        )
      }
    >
      {entries}
    </FileTable>
  );
}
