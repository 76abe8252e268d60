import type { PageParts } from '../../foundation/container/pageParts';
import type { ServiceContainer } from '../../foundation/container/ServiceContainer';
import { requestServiceToken } from '../../foundation/request/RequestService';
import { showFailure, showToast } from '../../kit/message/feedbackToast';
import { NoteApi } from './NoteApi';
import { NoteService, type NoteServiceNeeds, noteServiceToken } from './NoteService';

type NoteNeeds = PageParts & Pick<NoteServiceNeeds, 'onNoteRemoved'>;

export const registerNoteService = (
  container: ServiceContainer,
  { store, userScopedStorage: storage, network, onNoteRemoved }: NoteNeeds,
): void =>
  container.register(
    noteServiceToken,
    () =>
      new NoteService({
        api: new NoteApi(container.resolve(requestServiceToken)),
        store,
        storage,
        network,
        tell: showToast,
        tellFailure: showFailure,
        onNoteRemoved,
      }),
  );
