import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import type { AlbumPhoto } from '../records';
import { type AlbumService, albumServiceToken, type PhotoId } from './AlbumService';

/** Loads show in the store, not in a state of their own. */
const untracked = { trackState: false };

export type AlbumActions = ReturnType<typeof useAlbumActions>;

/** What a screen can do with the photo library. Each action is {state, run, runOrThrow}. */
export function useAlbumActions() {
  const service = useService(albumServiceToken);
  const calls = useMemo(() => albumCalls(service), [service]);
  const { exitGroup, removePhotosLocal } = calls;
  const actions = {
    loadGroups: useAsyncAction(calls.loadGroups, untracked),
    enterGroup: useAsyncAction(calls.enterGroup, untracked),
    exitGroup,
    removePhotosLocal,
    loadMorePhotos: useAsyncAction(calls.loadMorePhotos, untracked),
    listAllPhotos: useAsyncAction(calls.listAllPhotos, untracked),
    openAllPhotos: useAsyncAction(calls.openAllPhotos, untracked),
    revalidateGroupPhotos: useAsyncAction(calls.revalidateGroupPhotos, untracked),
    loadMoreAllPhotos: useAsyncAction(calls.loadMoreAllPhotos, untracked),
    createGroup: useAsyncAction(calls.createGroup),
    renameGroup: useAsyncAction(calls.renameGroup),
    deleteGroup: useAsyncAction(calls.deleteGroup),
    setGroupCover: useAsyncAction(calls.setGroupCover),
    listGroupPhotosOnce: useAsyncAction(calls.listGroupPhotosOnce),
    listGroupPhotosPage: useAsyncAction(calls.listGroupPhotosPage),
    movePhotosToGroup: useAsyncAction(calls.movePhotosToGroup),
    refreshAllPhotos: useAsyncAction(calls.refreshAllPhotos, untracked),
    refreshGroups: useAsyncAction(calls.refreshGroups, untracked),
    refreshGroupPhotos: useAsyncAction(calls.refreshGroupPhotos, untracked),
    syncGroups: useAsyncAction(calls.syncGroups, untracked),
  };
  // The same object as long as everything in it is the same.
  return useMemo(() => actions, Object.values(actions));
}

const albumCalls = (service: AlbumService) => ({
  loadGroups: () => service.loadGroups(),
  enterGroup: (groupId: number) => service.enterGroup(groupId),
  exitGroup: () => service.exitGroup(),
  removePhotosLocal: (fileIds: string[]) => service.removePhotosLocal(fileIds),
  loadMorePhotos: () => service.loadMorePhotos(),
  listAllPhotos: () => service.listAllPhotos(),
  openAllPhotos: () => service.openAllPhotos(),
  revalidateGroupPhotos: (groupId: number) => service.revalidateGroupPhotos(groupId),
  loadMoreAllPhotos: () => service.loadMoreAllPhotos(),
  createGroup: (name: string) => service.createGroup(name),
  renameGroup: (groupId: number, oldName: string, newName: string) =>
    service.renameGroup(groupId, oldName, newName),
  deleteGroup: (groupId: number, name: string) => service.deleteGroup(groupId, name),
  setGroupCover: (groupId: number, photo: PhotoId & Pick<AlbumPhoto, 'thumbUrl'>) =>
    service.setGroupCover(groupId, photo),
  listGroupPhotosOnce: (groupId: number) => service.listGroupPhotosOnce(groupId),
  listGroupPhotosPage: (groupId: number, serverVersion: string) =>
    service.listGroupPhotosPage(groupId, serverVersion),
  movePhotosToGroup: (srcGroupId: number, dstGroupId: number, photos: PhotoId[]) =>
    service.movePhotosToGroup(srcGroupId, dstGroupId, photos),
  refreshAllPhotos: () => service.refreshAllPhotos(),
  refreshGroups: () => service.refreshGroups(),
  refreshGroupPhotos: (groupId: number) => service.refreshGroupPhotos(groupId),
  syncGroups: () => service.syncGroups(),
});
