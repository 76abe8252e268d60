import type { PageParts } from '../foundation/container/pageParts';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { requestServiceToken } from '../foundation/request/RequestService';
import { SearchApi } from './SearchApi';
import { SearchService, searchServiceToken } from './SearchService';

export function registerSearchService(
  container: ServiceContainer,
  { store, userScopedStorage: storage }: PageParts,
): void {
  container.register(searchServiceToken, () => {
    const api = new SearchApi(container.resolve(requestServiceToken));
    return new SearchService({ api, store, storage });
  });
}
