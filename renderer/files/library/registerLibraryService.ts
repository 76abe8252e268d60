import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { LibraryApi } from './LibraryApi';
import { LibraryService, libraryServiceToken } from './LibraryService';

export const registerLibraryService = (
  container: ServiceContainer,
  { store }: Pick<PageParts, 'store'>,
): void =>
  container.register(
    libraryServiceToken,
    () => new LibraryService({ api: new LibraryApi(container.resolve(requestServiceToken)), store }),
  );
