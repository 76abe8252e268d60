import type { PlacedItem } from '../../../common/nativeOpen';
import type { DownloadItem } from '../../drive/services/DiskDownloadService';
import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { ShareDirApi } from './ShareDirApi';
import { ShareDirService, shareDirServiceToken } from './ShareDirService';

interface ShareDirNeeds extends PageParts {
  onGroupFileRenamed(file: PlacedItem): void;
  onGroupLeft(): void;
  awaitSaves(items: readonly DownloadItem[]): Promise<void>;
}

export const registerShareDirService = (
  container: ServiceContainer,
  { store, onGroupFileRenamed, onGroupLeft, awaitSaves }: ShareDirNeeds,
): void =>
  container.register(shareDirServiceToken, () => {
    const api = new ShareDirApi(container.resolve(requestServiceToken));
    return new ShareDirService({ api, store, onGroupFileRenamed, onGroupLeft, awaitSaves });
  });
