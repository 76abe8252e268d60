import { useService } from '../../foundation/container/useService';
import { action, methods, useActions } from '../../foundation/network/useActions';
import type { NoteChanges } from '../records';
import { type NoteService, noteServiceToken } from './NoteService';

/** The list shows why it couldn't be loaded, also that there is no network. */
const shownInList = { skipNetworkCheck: true };

/**
 * What a screen can do with notes. Whatever takes the id of a note takes each id that it ever had, so nobody has to
 * follow a first save. Saving needs no screen: `updateNote` tells what was typed, as soon as it is known, and the
 * service does the rest.
 */
export const useNotes = () => useActions(noteActions, useService(noteServiceToken));

const noteActions = (service: NoteService) => ({
  loadNotes: action(() => service.lists.load(), shownInList),
  ...methods(service.lists, ['loadMore', 'switchGroup'], shownInList),
  ...methods(service.lists, ['loadDetail']),
  loadNotePreview: action((noteId: string) => service.loadNoteDetailForPreview(noteId)),
  ...methods(service, [
    'createNote',
    'saveNote',
    'deleteNote',
    'restoreNote',
    'permanentDeleteNote',
    'moveNoteToGroup',
    'shareNote',
  ]),
  loadGroups: action(() => service.groups.load()),
  addGroup: action((name: string) => service.groups.add(name)),
  renameGroup: action((groupId: number, name: string) => service.groups.rename(groupId, name)),
  deleteGroup: action((groupId: number) => service.groups.remove(groupId)),
  selectNote: (noteId: string) => service.selectNote(noteId),
  /** Somebody begins to write in the note, which may have been changed elsewhere. */
  catchUp: (noteId: string) => service.lists.loadDetail(noteId).catch(() => {}),
  updateNote: (noteId: string, changes: NoteChanges, before?: string) =>
    service.updateNote(noteId, changes, before),
});
