import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { RecycleItem } from '../../../files/records';
import { emptyList, type PagedList, pagingSteps, without } from '../reducerTools';

/** What a page of the recycle bin asks for. */
export const recycleListDefaults = { count: 100, sortField: 2, reverseOrder: false };

const initialState: PagedList<RecycleItem> = emptyList;

const slice = createSlice({
  name: 'diskRecycle',
  initialState,
  reducers: {
    ...pagingSteps((item: RecycleItem) => item.key),
    reset: () => initialState,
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
