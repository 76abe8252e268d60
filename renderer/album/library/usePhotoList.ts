import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useRetries } from '../../foundation/network/useRetries';
import { useIsActivePage } from '../../foundation/page/activePage';
import { useAppSelector } from '../../foundation/store/appState';
import type { PhotoListState } from '../albumSlice';
import type { AlbumPhoto } from '../records';
import { albumServiceToken } from './AlbumService';

/** A list of photos as a screen shows it. What fails to load is asked for again by itself. */
export interface PhotoList extends PhotoListState {
  /** The next page, or again what has failed. */
  loadMore(): Promise<void>;
  /** The last photo on the screen; nothing when the screen goes. */
  noteLastShown(photo: AlbumPhoto | undefined): void;
}

export const useAllPhotos = (): PhotoList =>
  usePhotoList(
    'all',
    useAppSelector(state => state.album.allPhotos),
  );

/** The photos of the open album. */
export const useGroupPhotos = (): PhotoList =>
  usePhotoList(
    'group',
    useAppSelector(state => state.album.groupPhotos),
  );

function usePhotoList(which: 'all' | 'group', list: PhotoListState): PhotoList {
  const service = useService(albumServiceToken);
  const calls = useMemo(
    () => ({
      // The screen learns of failures from the list itself.
      loadMore(): Promise<void> {
        const load = which === 'all' ? service.loadMoreAllPhotos : service.loadMorePhotos;
        return load().catch(() => {});
      },
      noteLastShown: (photo: AlbumPhoto | undefined) => service.noteLastShownPhoto(which, photo),
    }),
    [service, which],
  );
  const state = list.loading ? 'other' : list.error === null ? 'done' : 'failed';
  useRetries(useIsActivePage() ? state : 'other', calls.loadMore);
  return { ...list, ...calls };
}
