import { type AppState, useAppSelector } from '../foundation/store/appState';

/** The note that is open; nothing when none is. */
const selectSelectedNote = ({ note }: AppState) =>
  note.selectedNoteId === null ? undefined : note.notes.find(({ noteId }) => noteId === note.selectedNoteId);

export const useNoteList = () => useAppSelector(({ note }) => note.notes);
export const useSelectedNoteId = () => useAppSelector(({ note }) => note.selectedNoteId);
export const useSelectedNote = () => useAppSelector(selectSelectedNote);
export const useNoteListLoading = () => useAppSelector(({ note }) => note.loading);
/** Why the list could not be loaded. */
export const useNoteListError = () => useAppSelector(({ note }) => note.error);
export const useNoteListInitialized = () => useAppSelector(({ note }) => note.initialized);
export const useNoteListFinished = () => useAppSelector(({ note }) => note.finished);
export const useNoteTotalCount = () => useAppSelector(({ note }) => note.totalCount);
export const useAllNotesTotal = () => useAppSelector(({ note }) => note.allNotesTotal);
export const useSavingNoteId = () => useAppSelector(({ note }) => note.savingNoteId);
export const useNoteGroups = () => useAppSelector(({ note }) => note.groups);
export const useSelectedNoteGroupId = () => useAppSelector(({ note }) => note.selectedGroupId);
