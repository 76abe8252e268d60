import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { transferServiceToken } from '../../transfer/service/TransferService';
import { AlbumApi, albumApiToken } from './AlbumApi';
import { AlbumLocalStore } from './AlbumLocalStore';
import { AlbumService, albumServiceToken } from './AlbumService';
import { UploadedPhotos, uploadedPhotosToken } from './UploadedPhotos';

export function registerAlbumService(
  container: ServiceContainer,
  { platform, store, userScopedStorage }: PageParts,
): void {
  container.register(albumApiToken, () => new AlbumApi({ request: container.resolve(requestServiceToken) }));
  container.register(albumServiceToken, () => {
    const uid = userScopedStorage.hasUid() ? userScopedStorage.getUid() : undefined;
    const snapshots = new AlbumLocalStore({ ipc: platform.ipc, uid });
    return new AlbumService({ api: container.resolve(albumApiToken), store, snapshots });
  });
  container.register(uploadedPhotosToken, () => {
    const album = container.resolve(albumServiceToken);
    return new UploadedPhotos({ album, transfers: container.resolve(transferServiceToken) });
  });
}
