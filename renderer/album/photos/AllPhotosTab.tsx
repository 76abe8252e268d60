import { memo, useLayoutEffect } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useAlbumActions } from '../library/useAlbumActions';
import { useAllPhotos } from '../library/usePhotoList';
import { PhotoView } from './PhotoView';
import type { PhotoViewProps } from './photoView';
import { usePhotoRows } from './usePhotoRows';

/** All photos of the account along a time line. */
export const AllPhotosTab = memo(function AllPhotosTab(view: PhotoViewProps) {
  const list = useAllPhotos();
  const shown = usePhotoRows(list.photos, view, 'pref:album-all:sort');
  const { run: openAllPhotos } = useAlbumActions().openAllPhotos;
  useLayoutEffect(() => void openAllPhotos().catch(() => {}), [openAllPhotos]);
  return (
    <PhotoView
      {...view}
      list={list}
      shown={shown}
      emptyText={translate('暂无照片')}
      endText={translate('已经到底了')}
    />
  );
});
