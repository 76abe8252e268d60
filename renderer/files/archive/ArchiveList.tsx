import type { ArchiveEntry } from '../../drive/services/archiveTree';
import { FileGrid } from '../../fileList/controls/FileGrid';
import { FileGridCard } from '../../fileList/controls/FileGridCard';
import { FileListRow } from '../../fileList/controls/FileListRow';
import { FileTable } from '../../fileList/controls/FileTable';
import { SelectAllCheckbox } from '../../fileList/controls/SelectAllCheckbox';
import type { ViewMode } from '../../fileList/controls/ViewSwitch';
import { toArchiveRow } from '../../fileList/kinds/fileRow';
import type { SortSpec } from '../../fileList/kinds/itemOrder';
import { useFileList } from '../../fileList/rows/useFileList';
import { forItemsOf, type ListRows } from '../../fileList/rows/useListRows';
import type { RowSelection } from '../../fileList/rows/useRowSelection';

interface ArchiveListProps {
  rows: ListRows<ArchiveEntry>;
  selection: RowSelection;
  selectedCount: number;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  /** The open folder of the archive. */
  place: string;
  /** The folder in it that the user has just come out of. */
  leftFolder?: string;
  onOpen: (entry: ArchiveEntry) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function ArchiveList({ rows, selection, viewMode, place, ...props }: ArchiveListProps) {
  const isGrid = viewMode === 'grid';
  const { listProps, start, end } = useFileList({
    rows,
    selection,
    isGrid,
    resetKey: `${place}|${viewMode}`,
    startId: props.leftFolder,
    onOpen: forItemsOf(rows)(props.onOpen),
    onMenu: props.onMenu,
  });
  const Entry = isGrid ? FileGridCard : FileListRow;
  const entries = Array.from({ length: end - start }, (_, offset) => {
    const row = toArchiveRow(rows.itemAt(start + offset));
    return (
      <Entry key={row.id} {...row} selected={selection.selected.has(row.id)} onToggle={selection.toggle} />
    );
  });
  if (isGrid) return <FileGrid {...listProps}>{entries}</FileGrid>;
  return (
    <FileTable
      {...listProps}
      sort={props.sort}
      onSortChange={props.onSortChange}
      selectAllSlot={
        <SelectAllCheckbox
          total={rows.count}
          selectedCount={props.selectedCount}
          onToggle={selection.setAll}
        />
      }
    >
      {entries}
    </FileTable>
  );
}
