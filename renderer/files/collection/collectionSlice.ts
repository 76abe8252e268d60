import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { plain } from '../../foundation/store/reducerTools';
import type { CollectionItem } from './records';

export interface CollectionState {
  items: CollectionItem[];
  loading: boolean;
  initialized: boolean;
  finished: boolean;
  error: string | null;
  offset: number;
}

const initialState: CollectionState = {
  items: [],
  loading: false,
  initialized: false,
  finished: false,
  error: null,
  offset: 0,
};

declare module '../../foundation/store/appState' {
  interface AppState {
    collection: CollectionState;
  }
}

const slice = createSlice({
  name: 'collection',
  initialState,
  reducers: {
    /** A load that is under way goes on. */
    reset: state => ({ ...initialState, loading: state.loading }),
    appendItems(
      state,
      { payload }: PayloadAction<{ items: CollectionItem[]; finishFlag: boolean; nextOffset: number }>,
    ) {
      state.items = [...plain(state.items), ...payload.items];
      state.finished = payload.finishFlag;
      state.offset = payload.nextOffset;
      state.initialized = true;
      state.error = null;
    },
    setLoading(state, { payload }: PayloadAction<boolean>) {
      state.loading = payload;
    },
    setError(state, { payload }: PayloadAction<string | null>) {
      state.error = payload;
    },
  },
});

export const collectionActions = slice.actions;
export const collectionReducer = slice.reducer;
