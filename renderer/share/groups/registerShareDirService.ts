import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { ShareDirApi } from './ShareDirApi';
import { ShareDirService, shareDirServiceToken } from './ShareDirService';

export const registerShareDirService = (container: ServiceContainer, { store }: PageParts): void =>
  container.register(
    shareDirServiceToken,
    () => new ShareDirService({ api: new ShareDirApi(container.resolve(requestServiceToken)), store }),
  );
