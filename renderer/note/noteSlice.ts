import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { loadingSteps, patch, withNew, without } from '../foundation/store/reducerTools';
import type { NoteGroup, NoteItem } from './records';

interface NotePage {
  items: NoteItem[];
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

const noteOf = (state: NoteState, noteId: string) => state.notes.find(note => note.noteId === noteId);

const groupOf = (state: NoteState, groupId: number) => state.groups.find(group => group.groupId === groupId);

function showPage(state: NoteState, notes: NoteItem[], { totalCount, finished }: NotePage): void {
  state.notes = notes;
  state.nextOffset = notes.length;
  state.totalCount = totalCount;
  if (state.selectedGroupId === 0) state.allNotesTotal = totalCount;
  state.finished = finished;
  state.loading = false;
  state.error = undefined;
}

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
    reset: ({ selectedGroupId, groups, allNotesTotal }) => ({
      ...initialState,
      selectedGroupId,
      groups,
      allNotesTotal,
    }),
    listFulfilledFirst(state, { payload }: PayloadAction<NotePage>) {
      showPage(state, payload.items, payload);
      state.initialized = true;
    },
    listFulfilledMore(state, { payload }: PayloadAction<NotePage>) {
      showPage(
        state,
        withNew(state.notes, payload.items, note => note.noteId),
        payload,
      );
    },
    noteSelected(state, { payload }: PayloadAction<string | null>) {
      state.selectedNoteId = payload;
    },
    noteAdded(state, { payload }: PayloadAction<NoteItem>) {
      state.notes.unshift(payload);
    },
    noteUpdated(state, { payload }: PayloadAction<{ noteId: string; changes: Partial<NoteItem> }>) {
      patch(noteOf(state, payload.noteId), payload.changes);
    },
    noteContentLoaded(state, { payload }: PayloadAction<{ noteId: string; content: string }>) {
      patch(noteOf(state, payload.noteId), { content: payload.content, contentFetched: true });
    },
    /** The totals count the notes on the server, so they fall also for a note that wasn't loaded. */
    noteRemoved(state, { payload }: PayloadAction<string>) {
      state.notes = without(state.notes, [payload], note => note.noteId);
      if (state.selectedNoteId === payload) state.selectedNoteId = null;
      if (state.totalCount > 0) state.totalCount--;
      if (state.allNotesTotal > 0 && state.selectedGroupId !== noteRecycleGroup.id) state.allNotesTotal--;
    },
    noteDirtySet(state, { payload }: PayloadAction<{ noteId: string; dirty: boolean }>) {
      patch(noteOf(state, payload.noteId), { dirty: payload.dirty });
    },
    noteSaveStarted(state, { payload }: PayloadAction<string>) {
      state.savingNoteId = payload;
    },
    noteSaveFulfilled(
      state,
      { payload }: PayloadAction<{ localNoteId: string; serverId: string; noteMtime: number }>,
    ) {
      const { localNoteId, serverId, noteMtime } = payload;
      const note = noteOf(state, localNoteId);
      state.savingNoteId = null;
      if (state.selectedNoteId === localNoteId) state.selectedNoteId = serverId;
      if (!note) return;
      patch(note, { noteId: serverId, serverId, updatedAt: noteMtime, dirty: false });
      if (localNoteId === serverId) return;
      state.totalCount++;
      state.allNotesTotal++;
      const group = groupOf(state, note.groupId);
      if (group) group.noteCount++;
    },
    noteSaveRejected(state) {
      state.savingNoteId = null;
    },
    groupsLoaded(state, { payload }: PayloadAction<NoteGroup[]>) {
      state.groups = payload;
    },
    groupAdded(state, { payload }: PayloadAction<NoteGroup>) {
      state.groups.push(payload);
    },
    selectedGroupChanged(state, { payload }: PayloadAction<number>) {
      state.selectedGroupId = payload;
    },
    groupRenamed(state, { payload }: PayloadAction<{ groupId: number; groupName: string }>) {
      const group = groupOf(state, payload.groupId);
      if (group) group.groupName = payload.groupName;
    },
    groupRemoved(state, { payload }: PayloadAction<number>) {
      state.groups = without(state.groups, [payload], group => group.groupId);
      if (state.selectedGroupId === payload) state.selectedGroupId = 0;
    },
    noteGroupUpdated(state, { payload }: PayloadAction<{ noteId: string; dstGroupId: number }>) {
      const note = noteOf(state, payload.noteId);
      if (!note) return;
      const from = groupOf(state, note.groupId);
      if (from && from.noteCount > 0) from.noteCount--;
      const to = groupOf(state, payload.dstGroupId);
      if (to) to.noteCount++;
      note.groupId = payload.dstGroupId;
    },
  },
});

export const noteActions = slice.actions;
export const noteReducer = slice.reducer;
