import { type ReactNode, useLayoutEffect, useMemo } from 'react';
import { FileGrid } from './controls/FileGrid';
import { FileGridCard } from './controls/FileGridCard';
import { FileListRow, type FileListRowProps } from './controls/FileListRow';
import { FileTable, type FileTableProps } from './controls/FileTable';
import { SelectAllCheckbox } from './controls/SelectAllCheckbox';
import type { ViewMode } from './controls/ViewSwitch';
import { useFileList } from './rows/useFileList';
import { forItemsOf, type ListRows } from './rows/useListRows';
import type { RowSelection } from './rows/useRowSelection';

type HeadProps = Pick<FileTableProps, 'columns' | 'headerLabels' | 'sort' | 'onSortChange'>;

interface FileViewProps<Item> extends HeadProps {
  rows: ListRows<Item>;
  selection: RowSelection;
  selectedCount: number;
  viewMode: ViewMode;
  /** What its row or card shows. */
  entryOf: (item: Item) => Omit<FileListRowProps, 'selected' | 'columns' | 'onToggle'>;
  /** Another place, which begins at its top. */
  place?: string;
  /** Where keys begin; by default in the first row. */
  startId?: string;
  /** Whose name is being edited. */
  editedId?: string;
  /** More rows are on their way: nobody can select them all yet. */
  isIncomplete?: boolean;
  /** Stands below the last row. */
  end?: ReactNode;
  /** Somebody has clicked on it, and may open it next. */
  onClick?: (item: Item) => void;
  onOpen: (item: Item) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

/** Files as rows or as cards, with all that pointer and keys do there. */
export function FileView<Item>({ rows, selection, viewMode, entryOf, place, ...props }: FileViewProps<Item>) {
  const isGrid = viewMode === 'grid';
  const forItem = forItemsOf(rows);
  const { listProps, start, end, chooseRow } = useFileList({
    rows,
    selection,
    isGrid,
    resetKey: `${place}|${viewMode}`,
    startId: props.startId,
    onClick: props.onClick && forItem(props.onClick),
    onOpen: forItem(props.onOpen),
    onMenu: props.onMenu,
  });
  const { editedId, columns } = props;
  useLayoutEffect(() => (editedId === undefined ? undefined : () => chooseRow(editedId)), [editedId]);

  const { selected, toggle, click } = selection;
  // Cards tell by a click on their box which one a range begins with.
  const pick = useMemo(() => (id: string) => click(id, { ctrlKey: true }), [click]);
  const Entry = isGrid ? FileGridCard : FileListRow;
  const entries = Array.from({ length: end - start }, (_, offset) => {
    const id = rows.idAt(start + offset);
    const entry = entryOf(rows.itemAt(start + offset));
    return (
      <Entry
        key={id}
        columns={columns}
        {...entry}
        selected={selected.has(id)}
        onToggle={isGrid ? pick : toggle}
      />
    );
  });

  if (isGrid) {
    return (
      <FileGrid {...listProps} end={props.end}>
        {entries}
      </FileGrid>
    );
  }
  return (
    <FileTable
      {...listProps}
      end={props.end}
      columns={columns}
      headerLabels={props.headerLabels}
      sort={props.sort}
      onSortChange={props.onSortChange}
      selectAllSlot={
        !props.isIncomplete && (
          <SelectAllCheckbox
            total={rows.count}
            selectedCount={props.selectedCount}
            onToggle={selection.setAll}
          />
        )
      }
    >
      {entries}
    </FileTable>
  );
}
