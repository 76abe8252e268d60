import { useLayoutEffect } from 'react';
import type { FileColumn } from '../../fileList/controls/columns';
import { FileGrid } from '../../fileList/controls/FileGrid';
import { FileGridCard } from '../../fileList/controls/FileGridCard';
import { FileListRow } from '../../fileList/controls/FileListRow';
import { FileTable } from '../../fileList/controls/FileTable';
import { ListEnd } from '../../fileList/controls/ListEnd';
import { SelectAllCheckbox } from '../../fileList/controls/SelectAllCheckbox';
import type { ViewMode } from '../../fileList/controls/ViewSwitch';
import { toDiskRow } from '../../fileList/kinds/fileRow';
import { useDayBounds } from '../../fileList/rows/useDayBounds';
import { useFileList } from '../../fileList/rows/useFileList';
import { forItemsOf, type ListRows } from '../../fileList/rows/useListRows';
import type { RowSelection } from '../../fileList/rows/useRowSelection';
import { translate } from '../../foundation/i18n/i18n';
import { NameField } from '../../kit';
import { useOpenProgress } from '../../transfer/nativeEdit/useOpenProgress';
import type { GroupItem } from './toGroupItem';
import type { GroupFileActions } from './useGroupFileActions';

const columns: readonly FileColumn[] = ['sharer', 'modifyTime'];

interface GroupFileListProps extends Pick<GroupFileActions, 'leaving' | 'naming'> {
  rows: ListRows<GroupItem>;
  selection: RowSelection;
  selectedCount: number;
  viewMode: ViewMode;
  /** The open folder. */
  folderKey: string;
  /** The rest is on its way, or has failed. Nobody can select all of them yet. */
  hasMore: boolean;
  error: string | undefined;
  onRetry: () => unknown;
  onClick: (item: GroupItem) => void;
  onOpen: (item: GroupItem) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function GroupFileList(props: GroupFileListProps) {
  const { rows, selection, viewMode, folderKey, hasMore, error, leaving, naming } = props;
  const isGrid = viewMode === 'grid';
  const forItem = forItemsOf(rows);
  const { listProps, start, end, chooseRow } = useFileList({
    rows,
    selection,
    isGrid,
    resetKey: `${folderKey}|${viewMode}`,
    onClick: forItem(props.onClick),
    onOpen: forItem(props.onOpen),
    onMenu: props.onMenu,
  });
  const { editedId } = naming;
  useLayoutEffect(() => (editedId === undefined ? undefined : () => chooseRow(editedId)), [editedId]);

  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  const { selected, toggle, click } = selection;
  const entries = Array.from({ length: end - start }, (_, offset) => {
    const item = rows.itemAt(start + offset);
    const { key, name } = item;
    const entry = {
      ...toDiskRow(item, undefined, bounds),
      selected: selected.has(key),
      dimmed: leaving.has(key),
      progressSlot: openProgressOf(key),
      nameField: key === editedId && (
        <NameField
          value={name}
          label={translate('重命名')}
          select={item.isDir ? 'all' : 'stem'}
          size={isGrid ? 'small' : undefined}
          draft={naming.draft}
          onCommit={name => naming.commit(item, name)}
          onCancel={naming.cancel}
        />
      ),
    };
    // Cards tell by a click on their box which one a range begins with.
    return isGrid ? (
      <FileGridCard key={key} {...entry} onToggle={id => click(id, { ctrlKey: true })} />
    ) : (
      <FileListRow
        key={key}
        {...entry}
        timeText={item.modifyTime ? entry.timeText : ''}
        columns={columns}
        sharerText={item.sharerName || '-'}
        onToggle={toggle}
      />
    );
  });

  const listEnd = hasMore && (
    <ListEnd
      count={rows.count}
      isLoading={error === undefined}
      loadingText={translate('刷新中…')}
      isFinished={false}
      error={error}
      onMore={() => {}}
      onRetry={props.onRetry}
    />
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
      columns={columns}
      headerLabels={{ modifyTime: translate('上次修改时间') }}
      selectAllSlot={
        !hasMore && (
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
