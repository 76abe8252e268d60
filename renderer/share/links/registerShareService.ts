import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { ShareApi } from './ShareApi';
import { ShareService, shareServiceToken } from './ShareService';

export const registerShareService = (container: ServiceContainer, { store, platform }: PageParts): void =>
  container.register(
    shareServiceToken,
    () =>
      new ShareService({
        api: new ShareApi(container.resolve(requestServiceToken)),
        store,
        platform,
      }),
  );
