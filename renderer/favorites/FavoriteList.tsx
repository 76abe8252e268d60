import type { ViewMode } from '../fileList/controls/ViewSwitch';
import { FileView } from '../fileList/FileView';
import { toDiskRow } from '../fileList/kinds/fileRow';
import type { SortSpec } from '../fileList/kinds/itemOrder';
import { formatListDateTime } from '../fileList/kinds/listTime';
import { useDayBounds } from '../fileList/rows/useDayBounds';
import type { ListRows } from '../fileList/rows/useListRows';
import type { RowSelection } from '../fileList/rows/useRowSelection';
import { translate } from '../foundation/i18n/i18n';
import { useOpenProgress } from '../transfer/nativeEdit/useOpenProgress';
import type { Favorite } from './useFavoriteList';

interface FavoriteListProps {
  rows: ListRows<Favorite>;
  selection: RowSelection;
  selectedCount: number;
  viewMode: ViewMode;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  /** The keys of what is being deleted or moved. */
  leaving: ReadonlySet<string>;
  onClick: (item: Favorite) => void;
  onOpen: (item: Favorite) => void;
  onUnfavorite: (item: Favorite) => void;
  onMenu: (position: { x: number; y: number }) => void;
}

export function FavoriteList({ leaving, onUnfavorite, ...view }: FavoriteListProps) {
  const openProgressOf = useOpenProgress();
  const bounds = useDayBounds();
  return (
    <FileView
      {...view}
      headerLabels={{ modifyTime: translate('收藏时间') }}
      entryOf={item => ({
        ...toDiskRow(item, undefined, bounds),
        timeText: item.starTime ? formatListDateTime(item.starTime, bounds) : '',
        favorited: true,
        dimmed: leaving.has(item.key),
        progressSlot: openProgressOf(item.key),
      })}
      onFavorite={view.viewMode === 'list' ? onUnfavorite : undefined}
    />
  );
}
