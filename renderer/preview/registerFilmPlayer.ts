import { diskPreviewServiceToken } from '../drive/services/DiskPreviewService';
import { selectUserInfo } from '../foundation/account/useUser';
import type { PageParts } from '../foundation/container/pageParts';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { nativeOpenServiceToken } from '../transfer/nativeEdit/NativeOpenService';
import { FilmPlayer, filmPlayerToken } from './FilmPlayer';

export const registerFilmPlayer = (container: ServiceContainer, { platform, store }: PageParts): void =>
  container.register(
    filmPlayerToken,
    () =>
      new FilmPlayer({
        previewService: container.resolve(diskPreviewServiceToken),
        nativeOpen: container.resolve(nativeOpenServiceToken),
        platform,
        vipType: () => selectUserInfo(store.getState())?.vipType ?? 0,
      }),
  );
