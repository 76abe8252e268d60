import type { FileColumn } from '../../fileList/controls/columns';
import { ListEnd } from '../../fileList/controls/ListEnd';
import type { ViewMode } from '../../fileList/controls/ViewSwitch';
import { FileView } from '../../fileList/FileView';
import { dayTextOf, kindWithoutCode, toDiskRow } from '../../fileList/kinds/fileRow';
import { useDayBounds } from '../../fileList/rows/useDayBounds';
import type { ListRows } from '../../fileList/rows/useListRows';
import type { RowSelection } from '../../fileList/rows/useRowSelection';
import { translate } from '../../foundation/i18n/i18n';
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

export function GroupFileList({ folderKey, hasMore, error, leaving, ...view }: GroupFileListProps) {
  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  return (
    <FileView
      {...view}
      place={folderKey}
      columns={columns}
      headerLabels={{ modifyTime: translate('上次修改时间') }}
      isIncomplete={hasMore}
      entryOf={item => {
        const row = toDiskRow(item, undefined, bounds);
        return {
          ...row,
          fileTypeKind: kindWithoutCode(row),
          timeText: dayTextOf(item, bounds),
          sharerText: item.sharerName || '-',
          dimmed: leaving.has(item.key),
          progressSlot: openProgressOf(item.key),
        };
      }}
      end={
        hasMore && (
          <ListEnd
            count={view.rows.count}
            isLoading={error === undefined}
            loadingText={translate('刷新中…')}
            isFinished={false}
            error={error}
            onMore={() => {}}
            onRetry={view.onRetry}
          />
        )
      }
    />
  );
}
