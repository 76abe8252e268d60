import type { DiskItem } from '../../../../common/diskItem';
import { ListEnd } from '../../../fileList/controls/ListEnd';
import type { ViewMode } from '../../../fileList/controls/ViewSwitch';
import { FileView } from '../../../fileList/FileView';
import { extOfItem, safeBoxFileKindOf, typeLabelOf } from '../../../fileList/kinds/fileKinds';
import { dayTextOf, type FileRow, toDiskRow } from '../../../fileList/kinds/fileRow';
import type { SortSpec } from '../../../fileList/kinds/itemOrder';
import type { DayBounds } from '../../../fileList/kinds/listTime';
import { useDayBounds } from '../../../fileList/rows/useDayBounds';
import { useOpenProgress } from '../../../transfer/nativeEdit/useOpenProgress';
import type { useBoxActions } from './useBoxActions';
import type { OpenBoxFolder } from './useOpenBoxFolder';

interface BoxFileListProps extends Pick<ReturnType<typeof useBoxActions>, 'leaving' | 'naming'> {
  folder: OpenBoxFolder;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  /** The folder or archive in it that the user has just come out of. */
  startId?: string;
  onOpen: (item: DiskItem) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function BoxFileList({ folder, leaving, ...view }: BoxFileListProps) {
  const { rows, path, hasMore, moreError } = folder;
  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  return (
    <FileView
      {...view}
      rows={rows}
      selection={folder.selection}
      selectedCount={folder.selectedItems.length}
      place={path.at(-1)!.key}
      hasMore={hasMore}
      entryOf={item => ({
        ...toBoxRow(item, bounds),
        dimmed: leaving.has(item.key),
        progressSlot: openProgressOf(item.key),
      })}
      end={
        hasMore && (
          <ListEnd
            count={rows.count}
            isLoading={folder.isLoadingMore}
            isFinished={false}
            error={moreError}
            onMore={() => void folder.loadMore()}
            onRetry={folder.loadMore}
          />
        )
      }
    />
  );
}

function toBoxRow(item: DiskItem, bounds: DayBounds): FileRow {
  const row = { ...toDiskRow(item, undefined, bounds), timeText: dayTextOf(item, bounds) };
  if (item.isDir) return row;
  const ext = extOfItem(item);
  const fileTypeKind = safeBoxFileKindOf(ext);
  return { ...row, fileTypeKind, typeText: typeLabelOf(fileTypeKind, ext) };
}
