import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { CollectionApi, collectionApiToken } from './CollectionApi';
import { CollectionService, collectionServiceToken } from './CollectionService';

export function registerCollectionService(
  container: ServiceContainer,
  { store }: Pick<PageParts, 'store'>,
): void {
  container.register(collectionApiToken, () => new CollectionApi(container.resolve(requestServiceToken)));
  container.register(
    collectionServiceToken,
    () => new CollectionService({ api: container.resolve(collectionApiToken), store }),
  );
}
