import { useService } from '../../foundation/container/useService';
import { methods, useActions } from '../../foundation/network/useActions';
import { type AlbumService, albumServiceToken } from './AlbumService';

/** What this machine holds of an album can be seen all the same. */
const withoutNetwork = { skipNetworkCheck: true };

/** What a screen can do with the photo library. Each action is {state, run, runOrThrow}. */
export const useAlbumActions = () => useActions(albumActions, useService(albumServiceToken));

const albumActions = (service: AlbumService) => ({
  exitGroup: service.exitGroup,
  removePhotosLocal: service.removePhotosLocal,
  recheck: service.recheck,
  ...methods(service, ['loadGroups', 'enterGroup', 'openAllPhotos'], withoutNetwork),
  ...methods(service, [
    'loadMorePhotos',
    'listAllPhotos',
    'revalidateGroupPhotos',
    'loadMoreAllPhotos',
    'createGroup',
    'renameGroup',
    'deleteGroup',
    'setGroupCover',
    'listGroupPhotosOnce',
    'listGroupPhotosPage',
    'movePhotosToGroup',
    'refreshAllPhotos',
    'refreshGroups',
    'refreshGroupPhotos',
    'syncGroups',
  ]),
});
