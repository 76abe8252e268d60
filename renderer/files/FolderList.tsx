import type { DiskItem } from '../../common/diskItem';
import { ListEnd } from '../fileList/controls/ListEnd';
import type { ViewMode } from '../fileList/controls/ViewSwitch';
import { FileView } from '../fileList/FileView';
import { toDiskRow } from '../fileList/kinds/fileRow';
import type { SortSpec } from '../fileList/kinds/itemOrder';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import { translate } from '../foundation/i18n/i18n';
import { Loading } from '../kit';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
import { isStandIn } from './givenNames';
import type { FolderActions } from './useFolderActions';
import type { OpenFolder } from './useOpenFolder';

interface FolderListProps extends Pick<FolderActions, 'leaving' | 'cutKeys' | 'dragging'> {
  folder: OpenFolder;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  /** The folder or archive in it that the user has just come out of. */
  startId?: string;
  onClick: (item: DiskItem) => void;
  onOpen: (item: DiskItem) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

/** What was known of a folder is often confirmed at once. */
const patience = 250;

/** Says that the rows above aren't the whole folder. */
const PartEnd = ({ isChanging }: Pick<OpenFolder, 'isChanging'>) => (
  <div className="list-end">
    {isChanging ? (
      <span role="status">{translate('目录正在变化，请稍后重试')}</span>
    ) : (
      <Loading size="small" text={translate('加载中…')} delay={patience} />
    )}
  </div>
);

export function FolderList({ folder, leaving, cutKeys, ...view }: FolderListProps) {
  const { rows, selection, naming, category } = folder;
  const { dragging, viewMode } = view;
  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  /** A press on another row begins a band. */
  const isDraggable = (item: DiskItem) => {
    const id = naming.idOf(item);
    const isHeld = !category && (viewMode === 'grid' || selection.selected.has(id));
    return isHeld && id !== naming.editedId && !isStandIn(item);
  };
  return (
    <FileView
      {...view}
      rows={rows}
      selection={selection}
      selectedCount={folder.selectedItems.length}
      place={folder.place}
      naming={naming}
      isIncomplete={folder.isIncomplete}
      entryOf={item => ({
        ...toDiskRow(item, undefined, bounds),
        name: item.name || translate('新建文件夹'),
        progressSlot: openProgressOf(item.key),
        dimmed: leaving.has(item.key) || cutKeys?.has(item.key),
        dropHighlight: item === dragging.target,
        draggable: isDraggable(item),
      })}
      end={
        category ? (
          <ListEnd {...category} count={rows.count} onMore={category.loadMore} onRetry={category.loadMore} />
        ) : (
          folder.isPart && <PartEnd isChanging={folder.isChanging} />
        )
      }
    />
  );
}
