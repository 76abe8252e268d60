import { memo, useEffect, useLayoutEffect, useRef } from 'react';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { showToast } from '../../kit/message/feedbackToast';
import { albumNameOf } from '../albumNameOf';
import { useAlbumActions } from '../library/useAlbumActions';
import { useGroupPhotos } from '../library/usePhotoList';
import { PhotoView } from './PhotoView';
import type { PhotoViewProps } from './photoView';
import { useAlbumChanges } from './useAlbumChanges';
import { usePhotoRows } from './usePhotoRows';
import './AlbumGroupPhotosView.css';

interface AlbumGroupPhotosViewProps extends PhotoViewProps {
  /** To all albums. */
  onBack: () => void;
}

/** The photos of the open album. */
export const AlbumGroupPhotosView = memo(function AlbumGroupPhotosView({
  onBack,
  ...view
}: AlbumGroupPhotosViewProps) {
  const albumId = useAppSelector(state => state.album.activeGroupId);
  const album = useAppSelector(state => state.album.groups.find(({ groupId }) => groupId === albumId));
  const albumName = (album && albumNameOf(album)) || translate('未命名相册');
  const list = useGroupPhotos();
  const shown = usePhotoRows(list.photos, view, 'pref:album-photo:sort');
  const { actions, dialog } = useAlbumChanges({ ...shown, albumId, albumName });
  const { run: revalidate } = useAlbumActions().revalidateGroupPhotos;
  useLayoutEffect(() => {
    if (albumId !== null) revalidate(albumId).catch(() => {});
  }, [albumId, revalidate]);

  const knownName = useRef('');
  const isGone = !album && knownName.current !== '';
  if (album) knownName.current = albumName;
  useEffect(() => {
    if (!isGone) return;
    showToast(translate('“{{name}}”已不存在', { name: knownName.current }));
    onBack();
  }, [isGone, onBack]);

  return (
    <>
      <div className="album-path">
        <Breadcrumb
          items={[
            { key: 'album-root', label: translate('相册'), onClick: onBack },
            { key: `album-${albumId ?? 'current'}`, label: albumName },
          ]}
        />
      </div>
      <PhotoView
        {...view}
        list={list}
        shown={shown}
        actions={actions}
        emptyText={translate('该相册暂无照片')}
        endText={translate('已加载全部')}
      />
      {dialog}
    </>
  );
});
