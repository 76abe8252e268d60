import { useService } from '../../foundation/container/useService';
import { action, useActions } from '../../foundation/network/useActions';
import { type AlbumService, albumServiceToken } from './AlbumService';

/** What this machine holds of an album can be seen all the same. */
const withoutNetwork = { skipNetworkCheck: true };

/** What a screen can do with the photo library. Each action is {state, run, runOrThrow}. */
export const useAlbumActions = () => useActions(albumActions, useService(albumServiceToken));

const albumActions = (service: AlbumService) => ({
  loadGroups: action(service.loadGroups, withoutNetwork),
  enterGroup: action(service.enterGroup, withoutNetwork),
  exitGroup: service.exitGroup,
  removePhotosLocal: service.removePhotosLocal,
  recheck: service.recheck,
  loadMorePhotos: action(service.loadMorePhotos),
  listAllPhotos: action(service.listAllPhotos),
  openAllPhotos: action(service.openAllPhotos, withoutNetwork),
  revalidateGroupPhotos: action(service.revalidateGroupPhotos),
  loadMoreAllPhotos: action(service.loadMoreAllPhotos),
  createGroup: action(service.createGroup),
  renameGroup: action(service.renameGroup),
  deleteGroup: action(service.deleteGroup),
  setGroupCover: action(service.setGroupCover),
  listGroupPhotosOnce: action(service.listGroupPhotosOnce),
  listGroupPhotosPage: action(service.listGroupPhotosPage),
  movePhotosToGroup: action(service.movePhotosToGroup),
  refreshAllPhotos: action(service.refreshAllPhotos),
  refreshGroups: action(service.refreshGroups),
  refreshGroupPhotos: action(service.refreshGroupPhotos),
  syncGroups: action(service.syncGroups),
});
