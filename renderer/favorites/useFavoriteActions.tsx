import { useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { useFileFeatures } from '../drive/fileFeatures';
import type { GatheredList, SelectedFiles } from '../drive/SelectedFiles';
import { useDiskController } from '../drive/useDiskController';
import { validateFileName } from '../drive/validateFileName';
import type { FileActions } from '../fileList/fileMenus';
import { detailsOf, type ItemDetails, timeText } from '../files/itemDetails';
import { useFileActions } from '../files/useFileActions';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';
import { DeleteFavoritesDialog } from './DeleteFavoritesDialog';
import { RenameDialog } from './RenameDialog';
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
  const disk = useDiskController({ subscribeDir: false });
  const mark = useMarking();
  const [renamed, setRenamed] = useState<DiskItem>();
  const features = useFileFeatures(files);
  const own = useFileActions({
    ...files,
    describe: items => describe(items as readonly Favorite[]),
    DeleteDialog: DeleteFavoritesDialog,
    onOpen,
    onRename: setRenamed,
  });

  const unfavorite = async (items: DiskItem[]) => {
    const { succeeded, failed } = await own.sendAway(items, () => mark(items, false));
    const done = new Set(succeeded);
    gathered.removed(items.filter(({ key }) => done.has(key)));
    if (failed.length) void refresh();
  };
  const rename = async (item: DiskItem, name: string) => {
    const problem = validateFileName(name);
    if (problem) {
      showToast(problem);
      return;
    }
    setRenamed(undefined);
    if (name === item.name) return;
    const isDone = await own.sendAway([item], () =>
      attempt(
        () => disk.rename.runOrThrow(item, name),
        reason => reason || translate('重命名失败'),
      ),
    );
    if (!isDone) {
      void refresh();
      return;
    }
    gathered.renamed(item, name);
    showToast(translate('重命名成功'));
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
        {renamed && (
          <RenameDialog
            name={renamed.name}
            onConfirm={name => void rename(renamed, name)}
            onCancel={() => setRenamed(undefined)}
          />
        )}
      </>
    ),
  };
}

function describe(items: readonly Favorite[]): ItemDetails {
  const starTime = items.length === 1 ? timeText(items[0]!.starTime) : undefined;
  return detailsOf(
    items,
    { label: translate('所在位置'), value: translate('收藏夹') },
    { label: translate('收藏时间'), value: starTime },
  );
}
