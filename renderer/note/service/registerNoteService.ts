import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { NoteApi } from './NoteApi';
import { NoteService, noteServiceToken } from './NoteService';

export const registerNoteService = (container: ServiceContainer, { store }: PageParts): void =>
  container.register(
    noteServiceToken,
    () => new NoteService({ api: new NoteApi(container.resolve(requestServiceToken)), store }),
  );
