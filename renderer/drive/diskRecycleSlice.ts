import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { emptyList, type PagedList, pagingSteps, without } from '../foundation/store/reducerTools';
import type { RecycleItem } from './records';

/** What a page of the recycle bin asks for. */
export const recycleListDefaults = { count: 100, sortField: 2, reverseOrder: false };

const initialState: PagedList<RecycleItem> = emptyList;

declare module '../foundation/store/appState' {
  interface AppState {
    diskRecycle: PagedList<RecycleItem>;
  }
}

const slice = createSlice({
  name: 'diskRecycle',
  initialState,
  reducers: {
    ...pagingSteps((item: RecycleItem) => item.key),
    reset: () => initialState,
    /** The rows stay until those of the new list are there. */
    listBegunAnew(state) {
      state.initialized = false;
      state.loading = true;
      state.error = undefined;
    },
    itemsRemoved(state, { payload }: PayloadAction<{ keys: string[] }>) {
      state.items = without(state.items, payload.keys, item => item.key);
    },
    allCleared(state) {
      state.items = [];
      state.finished = true;
      state.nextOffset = 0;
    },
  },
});

export const diskRecycleActions = slice.actions;
export const diskRecycleReducer = slice.reducer;
