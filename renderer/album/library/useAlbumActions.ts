import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import { albumServiceToken } from './AlbumService';

/** Loads show in the store, not in a state of their own. */
const untracked = { trackState: false };
/** What this machine holds of an album can be seen all the same. */
const withoutNetwork = { ...untracked, skipNetworkCheck: true };

/** What a screen can do with the photo library. Each action is {state, run, runOrThrow}. */
export function useAlbumActions() {
  const service = useService(albumServiceToken);
  const actions = {
    loadGroups: useAsyncAction(service.loadGroups, withoutNetwork),
    enterGroup: useAsyncAction(service.enterGroup, withoutNetwork),
    exitGroup: service.exitGroup,
    removePhotosLocal: service.removePhotosLocal,
    recheck: service.recheck,
    loadMorePhotos: useAsyncAction(service.loadMorePhotos, untracked),
    listAllPhotos: useAsyncAction(service.listAllPhotos, untracked),
    openAllPhotos: useAsyncAction(service.openAllPhotos, withoutNetwork),
    revalidateGroupPhotos: useAsyncAction(service.revalidateGroupPhotos, untracked),
    loadMoreAllPhotos: useAsyncAction(service.loadMoreAllPhotos, untracked),
    createGroup: useAsyncAction(service.createGroup),
    renameGroup: useAsyncAction(service.renameGroup),
    deleteGroup: useAsyncAction(service.deleteGroup),
    setGroupCover: useAsyncAction(service.setGroupCover),
    listGroupPhotosOnce: useAsyncAction(service.listGroupPhotosOnce),
    listGroupPhotosPage: useAsyncAction(service.listGroupPhotosPage),
    movePhotosToGroup: useAsyncAction(service.movePhotosToGroup),
    refreshAllPhotos: useAsyncAction(service.refreshAllPhotos, untracked),
    refreshGroups: useAsyncAction(service.refreshGroups, untracked),
    refreshGroupPhotos: useAsyncAction(service.refreshGroupPhotos, untracked),
    syncGroups: useAsyncAction(service.syncGroups, untracked),
  };
  // The same object as long as everything in it is the same.
  return useMemo(() => actions, Object.values(actions));
}
