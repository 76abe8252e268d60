import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useRetries } from '../../foundation/network/useRetries';
import { useIsActivePage } from '../../foundation/page/activePage';
import { useAppSelector } from '../../foundation/store/appState';
import type { AlbumPhoto } from '../records';
import { type AlbumService, albumServiceToken } from './AlbumService';

/** A list of photos as a screen shows it. What fails to load is asked for again by itself. */
export interface PhotoList {
  photos: AlbumPhoto[];
  /** While it stays, photos only came to the end of the list. */
  edition: number;
  loading: boolean;
  finished: boolean;
  error: string | null;
  /** False until there is an answer or a list of the last time. */
  initialized: boolean;
  /** The next page, or again what has failed. */
  loadMore(): void;
  /** The last photo on the screen; nothing when the screen goes. */
  noteLastShown(photo: AlbumPhoto | undefined): void;
}

export function useAllPhotos(): PhotoList {
  const photos = useAppSelector(state => state.album.allPhotos);
  const edition = useAppSelector(state => state.album.allPhotosEdition);
  const loading = useAppSelector(state => state.album.allPhotosLoading);
  const finished = useAppSelector(state => state.album.allPhotosFinished);
  const error = useAppSelector(state => state.album.allPhotosError);
  const initialized = useAppSelector(state => state.album.allPhotosInitialized);
  const calls = useListCalls('all', loadMoreOfAll);
  useListRetries(loading, error, calls.loadMore);
  return { photos, edition, loading, finished, error, initialized, ...calls };
}

/** The photos of the open album. */
export function useGroupPhotos(): PhotoList {
  const photos = useAppSelector(state => state.album.photos);
  const edition = useAppSelector(state => state.album.photosEdition);
  const loading = useAppSelector(state => state.album.photosLoading);
  const finished = useAppSelector(state => state.album.photosFinished);
  const error = useAppSelector(state => state.album.photosError);
  const initialized = useAppSelector(state => state.album.photosGroupId === state.album.activeGroupId);
  const calls = useListCalls('group', loadMoreOfGroup);
  useListRetries(loading, error, calls.loadMore);
  return { photos, edition, loading, finished, error, initialized, ...calls };
}

const loadMoreOfAll = (service: AlbumService) => service.loadMoreAllPhotos();
const loadMoreOfGroup = (service: AlbumService) => service.loadMorePhotos();

function useListCalls(list: 'all' | 'group', loadMore: (service: AlbumService) => Promise<void>) {
  const service = useService(albumServiceToken);
  return useMemo(
    () => ({
      // The screen learns of failures from the list itself.
      loadMore: () => void loadMore(service).catch(() => {}),
      noteLastShown: (photo: AlbumPhoto | undefined) => service.noteLastShownPhoto(list, photo),
    }),
    [service, list, loadMore],
  );
}

function useListRetries(loading: boolean, error: string | null, loadMore: () => void): void {
  const state = error !== null ? 'failed' : loading ? 'other' : 'done';
  useRetries(useIsActivePage() ? state : 'other', loadMore);
}
