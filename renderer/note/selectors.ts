import { type AppState, useAppSelector } from '../foundation/store/appState';

export const selectNoteState = ({ note }: AppState) => note;

/** The note that is open; nothing when none is. */
const selectSelectedNote = ({ note }: AppState) =>
  note.selectedNoteId === null ? undefined : note.notes.find(({ noteId }) => noteId === note.selectedNoteId);

export const useNotes = () => useAppSelector(({ note }) => note.notes);
export const useSelectedNoteId = () => useAppSelector(({ note }) => note.selectedNoteId);
export const useSelectedNote = () => useAppSelector(selectSelectedNote);
export const useNotesLoading = () => useAppSelector(({ note }) => note.loading);
export const useNotesInitialized = () => useAppSelector(({ note }) => note.initialized);
export const useNotesFinished = () => useAppSelector(({ note }) => note.finished);
export const useNoteTotalCount = () => useAppSelector(({ note }) => note.totalCount);
export const useAllNotesTotal = () => useAppSelector(({ note }) => note.allNotesTotal);
export const useSavingNoteId = () => useAppSelector(({ note }) => note.savingNoteId);
export const useNoteGroups = () => useAppSelector(({ note }) => note.groups);
export const useSelectedNoteGroupId = () => useAppSelector(({ note }) => note.selectedGroupId);
