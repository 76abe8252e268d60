import { useMemo } from 'react';
import { useService } from '../../foundation/container/useService';
import { useAsyncAction } from '../../foundation/network/useAsyncAction';
import type { NoteChanges } from '../records';
import { type NoteService, noteServiceToken } from './NoteService';

/** The list shows why it couldn't be loaded, also that there is no network. */
const shownInList = { skipNetworkCheck: true };

/**
 * What a screen can do with notes. Whatever takes the id of a note takes each id that it ever had, so nobody has to
 * follow a first save. Saving needs no screen: `updateNote` tells what was typed, as soon as it is known, and the
 * service does the rest.
 */
export function useNotes() {
  const service = useService(noteServiceToken);
  const calls = useMemo(() => noteCalls(service), [service]);
  return {
    loadNotes: useAsyncAction(calls.loadNotes, shownInList),
    loadMore: useAsyncAction(calls.loadMore, shownInList),
    switchGroup: useAsyncAction(calls.switchGroup, shownInList),
    loadDetail: useAsyncAction(calls.loadDetail),
    loadNotePreview: useAsyncAction(calls.loadNotePreview),
    createNote: useAsyncAction(calls.createNote),
    saveNote: useAsyncAction(calls.saveNote),
    deleteNote: useAsyncAction(calls.deleteNote),
    restoreNote: useAsyncAction(calls.restoreNote),
    permanentDeleteNote: useAsyncAction(calls.permanentDeleteNote),
    moveNoteToGroup: useAsyncAction(calls.moveNoteToGroup),
    /** Answers what the share dialog shall make a link to. */
    shareNote: useAsyncAction(calls.shareNote),
    loadGroups: useAsyncAction(calls.loadGroups),
    addGroup: useAsyncAction(calls.addGroup),
    renameGroup: useAsyncAction(calls.renameGroup),
    deleteGroup: useAsyncAction(calls.deleteGroup),
    selectNote: calls.selectNote,
    updateNote: calls.updateNote,
  };
}

const noteCalls = (service: NoteService) => ({
  loadNotes: () => service.lists.load(),
  loadMore: () => service.lists.loadMore(),
  switchGroup: (groupId: number) => service.lists.switchGroup(groupId),
  loadDetail: (noteId: string) => service.lists.loadDetail(noteId),
  loadNotePreview: (noteId: string) => service.loadNoteDetailForPreview(noteId),
  createNote: async (kind: 'markdown' | 'richtext') => service.createNote(kind),
  saveNote: (noteId: string) => service.saveNote(noteId),
  deleteNote: (noteId: string) => service.deleteNote(noteId),
  restoreNote: (noteId: string) => service.restoreNote(noteId),
  permanentDeleteNote: (noteId: string) => service.permanentDeleteNote(noteId),
  moveNoteToGroup: (noteId: string, groupId: number) => service.moveNoteToGroup(noteId, groupId),
  shareNote: (noteId: string) => service.shareNote(noteId),
  loadGroups: () => service.groups.load(),
  addGroup: (name: string) => service.groups.add(name),
  renameGroup: (groupId: number, name: string) => service.groups.rename(groupId, name),
  deleteGroup: (groupId: number) => service.groups.remove(groupId),
  selectNote: (noteId: string) => service.selectNote(noteId),
  updateNote: (noteId: string, changes: NoteChanges) => service.updateNote(noteId, changes),
});
