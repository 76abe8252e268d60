import { useState } from 'react';
import { FileListRow } from '../fileList/controls/FileListRow';
import { FileTable } from '../fileList/controls/FileTable';
import { ListEnd } from '../fileList/controls/ListEnd';
import { SelectAllCheckbox } from '../fileList/controls/SelectAllCheckbox';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import { useFileList } from '../fileList/rows/useFileList';
import { indexOfRow } from '../fileList/rows/useRowSelection';
import { translate } from '../foundation/i18n/i18n';
import { RecycleNotice } from './RecycleNotice';
import { type RecycleRow, toRecycleRow } from './recycleRows';
import type { RecycleBin } from './useRecycleBin';

interface RecycleTableProps {
  bin: RecycleBin;
  onMenu?: (position: { x: number; y: number }) => void;
}

export function RecycleTable({ bin, onMenu }: RecycleTableProps) {
  const { rows, nowSec, selection, selectedCount } = bin;
  const [openedRow, setOpenedRow] = useState<RecycleRow>();
  const bounds = useDayBounds();
  const rowAt = (index: number) => toRecycleRow(rows.itemAt(index), nowSec, bounds);
  const { listProps, start, end } = useFileList({
    rows,
    selection,
    onOpen(id) {
      const index = indexOfRow(rows, id);
      if (index >= 0) setOpenedRow(rowAt(index));
    },
    onEnter: id => selection.click(id),
    onMenu,
  });
  return (
    <>
      <FileTable
        {...listProps}
        headerLabels={{
          modifyTime: translate('删除时间'),
          type: translate('大小'),
          size: translate('剩余保留天数'),
        }}
        end={
          <ListEnd
            count={rows.count}
            isLoading={bin.isLoading}
            isFinished={bin.isFinished}
            error={bin.error}
            endText={translate('已经到底了')}
            onMore={bin.loadMore}
            onRetry={bin.refresh}
          />
        }
        selectAllSlot={
          <SelectAllCheckbox
            total={rows.count}
            selectedCount={selectedCount}
            onToggle={isSelected => void bin.selectAll(isSelected)}
          />
        }
      >
        {Array.from({ length: end - start }, (_, offset) => {
          const id = rows.idAt(start + offset);
          const row = rowAt(start + offset);
          return (
            <FileListRow
              key={id}
              {...row}
              id={id}
              timeText={row.deleteTimeText}
              typeText={row.sizeText}
              sizeText={row.expireText}
              selected={selection.selected.has(id)}
              onToggle={selection.toggle}
            />
          );
        })}
      </FileTable>
      {openedRow && <RecycleNotice row={openedRow} onClose={() => setOpenedRow(undefined)} />}
    </>
  );
}
