import type { DiskItem } from '../../common/diskItem';
import { useFileFeatures } from '../drive/fileFeatures';
import type { GatheredList, SelectedFiles } from '../drive/SelectedFiles';
import type { FileActions } from '../fileList/fileMenus';
import { detailsOf, type ItemDetails, timeText } from '../files/itemDetails';
import { useFileActions } from '../files/useFileActions';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { DeleteFavoritesDialog } from './DeleteFavoritesDialog';
import type { Favorite } from './useFavoriteList';
import { useMarking } from './useMarking';

interface FavoriteActionsOptions extends SelectedFiles {
  selected: Favorite[];
  gathered: GatheredList;
  onOpen: (item: DiskItem) => void;
}

/** What can be done with the selected favourites, and the dialogs that belong to it. */
export function useFavoriteActions({ onOpen, ...files }: FavoriteActionsOptions) {
  const { selected, gathered, refresh, clearSelection } = files;
  const mark = useMarking();
  const features = useFileFeatures(files);
  const own = useFileActions({
    ...files,
    describe: items => describe(items as readonly Favorite[]),
    DeleteDialog: DeleteFavoritesDialog,
    onOpen,
  });

  const unfavorite = async (items: DiskItem[]) => {
    const { succeeded, failed } = await own.sendAway(items, () => mark(items, false));
    const done = new Set(succeeded);
    gathered.removed(items.filter(({ key }) => done.has(key)));
    if (failed.length) void refresh();
  };

  const actions: FileActions = {
    ...own.actions,
    ...features.actions,
    favorite: {
      label: translate('取消收藏'),
      icon: 'star-filled',
      async onClick() {
        await unfavorite(selected);
        clearSelection();
      },
    },
  };
  return {
    actions,
    leaving: own.leaving,
    unfavorite,
    dialogs: (
      <>
        {own.dialogs}
        {features.dialogs}
      </>
    ),
  };
}

function describe(items: readonly Favorite[]): ItemDetails {
  const starTime = items.length === 1 ? timeText(items[0]!.starTime) : undefined;
  return detailsOf(
    items.map(item => ({ ...item, fileType: extOfName(item.name) })),
    { label: translate('所在位置'), value: translate('收藏夹') },
    { label: translate('收藏时间'), value: starTime },
  );
}
