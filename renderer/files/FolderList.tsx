import { useEffect, useMemo } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { FileGrid } from '../fileList/controls/FileGrid';
import { FileGridCard } from '../fileList/controls/FileGridCard';
import { FileListRow } from '../fileList/controls/FileListRow';
import { FileTable } from '../fileList/controls/FileTable';
import { SelectAllCheckbox } from '../fileList/controls/SelectAllCheckbox';
import type { ViewMode } from '../fileList/controls/ViewSwitch';
import { toDiskRow } from '../fileList/kinds/fileRow';
import type { SortSpec } from '../fileList/kinds/itemOrder';
import { dayBounds } from '../fileList/kinds/listTime';
import { useFileList } from '../fileList/rows/useFileList';
import type { ListRows } from '../fileList/rows/useListRows';
import { indexOfRow, type RowSelection } from '../fileList/rows/useRowSelection';
import { translate } from '../foundation/i18n/i18n';
import { NameField } from '../kit';
import type { useNewFolder } from './useNewFolder';
import type { useRename } from './useRename';

export interface FolderListProps {
  rows: ListRows<DiskItem>;
  /** More rows are on their way: nobody can select them all yet. */
  isIncomplete: boolean;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  selection: RowSelection;
  /** Of the rows that are there: others may have been deleted elsewhere. */
  selectedItems: readonly DiskItem[];
  newFolder: ReturnType<typeof useNewFolder>;
  renaming: ReturnType<typeof useRename>;
  resetKey: string;
  onOpen: (item: DiskItem) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

const newFolderId = '__creating';

export function FolderList(props: FolderListProps) {
  const { rows, viewMode, selection, newFolder, renaming, onOpen } = props;
  const { selected, toggle, click } = selection;
  const isGrid = viewMode === 'grid';
  const { listProps, start, end, showsExtraRows, scrollToRow, chooseRow } = useFileList({
    rows,
    extraRows: newFolder.row ? 1 : 0,
    selection,
    isGrid,
    resetKey: `${props.resetKey}|${viewMode}`,
    onOpen(id) {
      const index = indexOfRow(rows, id);
      if (index >= 0) onOpen(rows.itemAt(index));
    },
    onMenu: props.onMenu,
  });

  const isNaming = newFolder.row !== undefined && newFolder.row.name === undefined;
  const editedKey = isNaming ? newFolderId : renaming.key;
  // Scrolls there once; then the user may scroll away.
  useEffect(() => {
    if (editedKey === undefined) return;
    scrollToRow(indexOfRow(rows, editedKey), 'nearest');
    if (!isNaming) return () => chooseRow(editedKey);
  }, [editedKey]);

  // Cards tell by a click on their box which one a range begins with.
  const pick = useMemo(
    () => (id: string) => click(id, { ctrlKey: true, metaKey: false, shiftKey: false }),
    [click],
  );
  const entry = { onToggle: isGrid ? pick : toggle };
  const Entry = isGrid ? FileGridCard : FileListRow;
  const fieldSize = isGrid ? 'small' : undefined;
  const bounds = dayBounds();

  const entries = (
    <>
      {newFolder.row && showsExtraRows && (
        <Entry
          {...entry}
          id={newFolderId}
          name={newFolder.row.name ?? translate('新建文件夹')}
          fileTypeKind="folder"
          timeText="--"
          typeText={translate('文件夹')}
          sizeText="--"
          selected={false}
          nameField={
            isNaming && (
              <NameField
                value={translate('新建文件夹')}
                label={translate('新建文件夹')}
                select="all"
                size={fieldSize}
                draft={newFolder.draft}
                onCommit={name => void newFolder.commit(name)}
                onCancel={newFolder.cancel}
              />
            )
          }
        />
      )}
      {Array.from({ length: Math.max(end - start, 0) }, (_, offset) => {
        const item = rows.itemAt(start + offset);
        return (
          <Entry
            key={item.key}
            {...entry}
            {...toDiskRow(item, undefined, bounds)}
            selected={selected.has(item.key)}
            nameField={
              item.key === renaming.key && (
                <NameField
                  value={item.name}
                  label={translate('重命名')}
                  select={item.isDir ? 'all' : 'stem'}
                  size={fieldSize}
                  draft={renaming.draft}
                  onCommit={renaming.commit}
                  onCancel={renaming.cancel}
                />
              )
            }
          />
        );
      })}
    </>
  );

  if (isGrid) return <FileGrid {...listProps}>{entries}</FileGrid>;
  return (
    <FileTable
      {...listProps}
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
