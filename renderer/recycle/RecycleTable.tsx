import { useState } from 'react';
import type { RecycleItem } from '../drive/records';
import { ListEnd } from '../fileList/controls/ListEnd';
import { FileView } from '../fileList/FileView';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import { translate } from '../foundation/i18n/i18n';
import { RecycleNotice } from './RecycleNotice';
import { toRecycleRow } from './recycleRows';
import type { RecycleBin } from './useRecycleBin';

export interface RecycleTableProps {
  bin: RecycleBin;
  onMenu: (position: { x: number; y: number }) => void;
}

export function RecycleTable({ bin, onMenu }: RecycleTableProps) {
  const { rows, nowSec } = bin;
  const [opened, setOpened] = useState<RecycleItem>();
  const bounds = useDayBounds();
  const rowOf = (item: RecycleItem) => toRecycleRow(item, nowSec, bounds);
  return (
    <>
      <FileView
        rows={rows}
        selection={bin.selection}
        selectedCount={bin.selectedCount}
        headerLabels={{
          modifyTime: translate('删除时间'),
          type: translate('大小'),
          size: translate('剩余保留天数'),
        }}
        entryOf={item => {
          const { deleteTimeText, sizeText, expireText, ...row } = rowOf(item);
          return { ...row, timeText: deleteTimeText, typeText: sizeText, sizeText: expireText };
        }}
        end={
          (bin.isInitialized || bin.isLoading) && (
            <ListEnd
              count={rows.count}
              isLoading={bin.isLoading}
              isFinished={bin.isFinished}
              error={bin.error}
              endText={translate('已经到底了')}
              onMore={bin.loadMore}
              onRetry={bin.refresh}
            />
          )
        }
        onOpen={setOpened}
        onMenu={onMenu}
      />
      {opened && <RecycleNotice row={rowOf(opened)} onClose={() => setOpened(undefined)} />}
    </>
  );
}
