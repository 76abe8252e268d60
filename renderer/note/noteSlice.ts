import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { loadingSteps, patch, withNew, without } from '../foundation/store/reducerTools';
import type { NoteGroup, NoteItem } from './records';

interface NotePage {
  items: NoteItem[];
  /** How many notes of the shown group lie before its next page on the service. */
  nextOffset: number;
  totalCount: number;
  finished: boolean;
}

export interface NoteState {
  /** The loaded notes of the selected group. */
  notes: NoteItem[];
  selectedNoteId: string | null;
  loading: boolean;
  error: string | undefined;
  initialized: boolean;
  nextOffset: number;
  finished: boolean;
  /** How many notes the selected group has on the server. */
  totalCount: number;
  allNotesTotal: number;
  savingNoteId: string | null;
  groups: NoteGroup[];
  /** 0 selects all notes, -1 the deleted ones. */
  selectedGroupId: number;
}

export const notePageSize = 20;
/** Deleted notes, shown like a group. */
export const noteRecycleGroup = { id: -1, name: '最近删除' } as const;
export const defaultNoteGroupName = '未分组';

const initialState: NoteState = {
  notes: [],
  selectedNoteId: null,
  loading: false,
  error: undefined,
  initialized: false,
  nextOffset: 0,
  finished: false,
  totalCount: 0,
  allNotesTotal: 0,
  savingNoteId: null,
  groups: [],
  selectedGroupId: 0,
};

const noteOf = (state: NoteState, key: string) => state.notes.find(note => note.key === key);

const groupOf = (state: NoteState, groupId: number) => state.groups.find(group => group.groupId === groupId);

function showPage(state: NoteState, { items, nextOffset, totalCount, finished }: NotePage): void {
  state.notes = items;
  state.nextOffset = nextOffset;
  state.totalCount = totalCount;
  if (state.selectedGroupId === 0) state.allNotesTotal = totalCount;
  state.finished = finished;
  state.loading = false;
  state.error = undefined;
}

/** The next page begins one note earlier: a note that comes twice is left out, but one that was skipped would never show. */
const skipLess = (state: NoteState) => {
  if (state.nextOffset > 0) state.nextOffset--;
};

declare module '../foundation/store/appState' {
  interface AppState {
    note: NoteState;
  }
}

const slice = createSlice({
  name: 'note',
  initialState,
  reducers: {
    ...loadingSteps,
    reset: () => initialState,
    /** With the open note, unless that is gone. */
    listFulfilledFirst(state, { payload }: PayloadAction<NotePage>) {
      showPage(state, payload);
      state.initialized = true;
      if (!state.notes.some(({ noteId }) => noteId === state.selectedNoteId)) state.selectedNoteId = null;
    },
    listFulfilledMore(state, { payload }: PayloadAction<NotePage>) {
      const items = withNew(state.notes, payload.items, note => note.key);
      showPage(state, { ...payload, items });
    },
    noteSelected(state, { payload }: PayloadAction<string | null>) {
      state.selectedNoteId = payload;
    },
    /** On top, wherever it belongs. */
    noteAdded(state, { payload }: PayloadAction<NoteItem>) {
      state.notes = [payload, ...state.notes.filter(({ key }) => key !== payload.key)];
    },
    noteUpdated(state, { payload }: PayloadAction<{ key: string; changes: Partial<NoteItem> }>) {
      patch(noteOf(state, payload.key), payload.changes);
    },
    /** The service has the note, for the first time or anew: it has the server's id from now on. */
    noteIdentified(state, { payload }: PayloadAction<{ key: string; serverId: string }>) {
      const { key, serverId } = payload;
      const note = noteOf(state, key);
      if (!note || note.serverId === serverId) return;
      if (state.selectedNoteId === note.noteId) state.selectedNoteId = serverId || key;
      // A list that was asked for meanwhile may know it already.
      const isCounted = note.serverId !== '' || state.notes.some(other => other.noteId === serverId);
      state.notes = state.notes.filter(other => other === note || other.noteId !== serverId);
      patch(note, { noteId: serverId || key, serverId });
      if (isCounted) return;
      state.totalCount++;
      state.allNotesTotal++;
    },
    /** Its neighbour is selected in its place. Totals count the notes on the service. */
    noteRemoved(state, { payload }: PayloadAction<{ key: string; isRestored?: boolean }>) {
      const index = state.notes.findIndex(({ key }) => key === payload.key);
      const [note] = index < 0 ? [] : state.notes.splice(index, 1);
      if (!note) return;
      if (state.selectedNoteId === note.noteId) {
        state.selectedNoteId = (state.notes[index] ?? state.notes.at(-1))?.noteId ?? null;
      }
      if (!note.serverId) return;
      skipLess(state);
      if (state.totalCount > 0) state.totalCount--;
      if (payload.isRestored) state.allNotesTotal++;
      else if (state.selectedGroupId !== noteRecycleGroup.id && state.allNotesTotal > 0)
        state.allNotesTotal--;
    },
    noteMoved(state, { payload }: PayloadAction<{ key: string; groupId: number }>) {
      const note = noteOf(state, payload.key);
      if (!note) return;
      if (note.serverId && note.groupId === state.selectedGroupId) skipLess(state);
      note.groupId = payload.groupId;
    },
    savingChanged(state, { payload }: PayloadAction<string | null>) {
      state.savingNoteId = payload;
    },
    /** When the shown group has gone elsewhere, the list is to be loaded anew; the open note stays. */
    groupsLoaded(state, { payload }: PayloadAction<NoteGroup[]>) {
      state.groups = payload;
      if (state.selectedGroupId > 0 && !groupOf(state, state.selectedGroupId)) state.selectedGroupId = 0;
    },
    groupAdded(state, { payload }: PayloadAction<NoteGroup>) {
      if (!groupOf(state, payload.groupId)) state.groups.push(payload);
    },
    /** Its list is still to be loaded. */
    selectedGroupChanged: ({ groups, allNotesTotal, savingNoteId }, { payload }: PayloadAction<number>) => ({
      ...initialState,
      groups,
      allNotesTotal,
      savingNoteId,
      selectedGroupId: payload,
    }),
    groupRenamed(state, { payload }: PayloadAction<{ groupId: number; groupName: string }>) {
      const group = groupOf(state, payload.groupId);
      if (group) group.groupName = payload.groupName;
    },
    groupRemoved(state, { payload }: PayloadAction<number>) {
      state.groups = without(state.groups, [payload], group => group.groupId);
    },
  },
});

export const noteActions = slice.actions;
export const noteReducer = slice.reducer;
