import { useState } from 'react';
import type { FileActions } from '../../fileList/fileMenus';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { attempt, failed } from '../../kit/message/attempt';
import { showToast, tellWaiting } from '../../kit/message/feedbackToast';
import { useAlbumActions } from '../library/useAlbumActions';
import type { AlbumGroup } from '../records';
import { ChangeAlbumDialog } from './ChangeAlbumDialog';
import type { PhotoRows } from './usePhotoRows';

interface AlbumChangesOptions extends Pick<PhotoRows, 'selectedItems' | 'clearSelection'> {
  albumId: number | null;
  albumName: string;
}

/** What can be done with the selected photos of an album only: one becomes its cover, or they move to another album. */
export function useAlbumChanges({ albumId, albumName, selectedItems, clearSelection }: AlbumChangesOptions) {
  const { setGroupCover, movePhotosToGroup } = useAlbumActions();
  const groups = useAppSelector(state => state.album.groups);
  const [isChoosing, setChoosing] = useState(false);
  if (albumId === null) return { actions: {} };

  const setCover = async () => {
    const [photo] = selectedItems;
    const isSet = await tellWaiting(
      attempt(() => setGroupCover.runOrThrow(albumId, photo!), failed(translate('设置封面失败'))),
    );
    if (!isSet) return;
    showToast(translate('已设置为封面'));
    clearSelection();
  };
  const move = async ({ groupId, groupName }: AlbumGroup) => {
    const photos = selectedItems.map(({ fileId, pdirKey }) => ({ fileId, pdirKey }));
    if (!photos.length) return setChoosing(false);
    const isMoved = await attempt(
      () => movePhotosToGroup.runOrThrow(albumId, groupId, photos),
      failed(translate('移动失败')),
    );
    if (!isMoved) return;
    showToast(translate('已移动到 {{targetName}}', { targetName: groupName }));
    clearSelection();
    setChoosing(false);
  };

  const actions: FileActions = {
    setCover: {
      label: translate('设置为封面'),
      icon: 'image',
      disabled: selectedItems.length !== 1,
      onClick: () => void setCover(),
    },
    changeAlbum: { label: translate('更改相册'), icon: 'folder-move', onClick: () => setChoosing(true) },
  };
  return {
    actions,
    dialog: isChoosing && (
      <ChangeAlbumDialog
        albumName={albumName}
        targets={otherAlbums(groups, albumId)}
        onConfirm={move}
        onClose={() => setChoosing(false)}
      />
    ),
  };
}

/** Photos without an album can always be put there, whether or not the service lists them as one. */
function otherAlbums(groups: readonly AlbumGroup[], albumId: number): AlbumGroup[] {
  const named = groups.filter(({ groupId }) => groupId !== 0 && groupId !== albumId);
  if (albumId === 0) return named;
  const none = groups.find(({ groupId }) => groupId === 0);
  const ungrouped = {
    groupId: 0,
    totalCount: 0,
    picCount: 0,
    videoCount: 0,
    coverUrl: '',
    topFlag: false,
    ...none,
    groupName: translate('未分组'),
  };
  return [ungrouped, ...named];
}
