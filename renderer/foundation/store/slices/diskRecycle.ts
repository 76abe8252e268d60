import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { RecycleItem } from '../../../files/records';
import { loadingSteps, withNew, without } from '../reducerTools';

interface RecyclePage {
  items: RecycleItem[];
  nextOffset: number;
  finished: boolean;
}

export interface DiskRecycleState extends RecyclePage {
  loading: boolean;
  error: string | undefined;
  initialized: boolean;
}

/** What a page of the recycle bin asks for. */
export const recycleListDefaults = { count: 100, sortField: 2, reverseOrder: false };

const initialState: DiskRecycleState = {
  items: [],
  nextOffset: 0,
  finished: false,
  loading: false,
  error: undefined,
  initialized: false,
};

const slice = createSlice({
  name: 'diskRecycle',
  initialState,
  reducers: {
    ...loadingSteps,
    reset: () => initialState,
    listFulfilledFirst: (_state, { payload }: PayloadAction<RecyclePage>) => ({
      ...initialState,
      ...payload,
      initialized: true,
    }),
    listFulfilledMore(state, { payload }: PayloadAction<RecyclePage>) {
      state.items = withNew(state.items, payload.items, item => item.key);
      state.nextOffset = payload.nextOffset;
      state.finished = payload.finished;
      state.loading = false;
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
