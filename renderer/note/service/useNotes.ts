import { useService } from '../../foundation/container/useService';
import { action, useActions } from '../../foundation/network/useActions';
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
  loadMore: action(() => service.lists.loadMore(), shownInList),
  switchGroup: action((groupId: number) => service.lists.switchGroup(groupId), shownInList),
  loadDetail: action((noteId: string) => service.lists.loadDetail(noteId)),
  loadNotePreview: action((noteId: string) => service.loadNoteDetailForPreview(noteId)),
  createNote: action(async (kind: 'markdown' | 'richtext') => service.createNote(kind)),
  saveNote: action((noteId: string) => service.saveNote(noteId)),
  deleteNote: action((noteId: string) => service.deleteNote(noteId)),
  restoreNote: action((noteId: string) => service.restoreNote(noteId)),
  permanentDeleteNote: action((noteId: string) => service.permanentDeleteNote(noteId)),
  moveNoteToGroup: action((noteId: string, groupId: number) => service.moveNoteToGroup(noteId, groupId)),
  /** Answers what the share dialog shall make a link to. */
  shareNote: action((noteId: string) => service.shareNote(noteId)),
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
