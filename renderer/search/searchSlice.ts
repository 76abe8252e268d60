import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { patch, plain, without } from '../foundation/store/reducerTools';
import type { SearchHit } from './records';

type SearchStatus = 'idle' | 'loading' | 'loaded' | 'error';

interface SearchPage {
  items: SearchHit[];
  hasMore: boolean;
  serverContext: string;
}

/** Files and notes are searched side by side, for one keyword. */
export interface SearchState {
  keyword: string;
  history: string[];
  status: SearchStatus;
  items: SearchHit[];
  hasMore: boolean;
  total: number;
  /** Where the server goes on with the next page. */
  serverContext: string;
  loadingMore: boolean;
  error: string | undefined;
  noteStatus: SearchStatus;
  noteItems: SearchHit[];
  noteHasMore: boolean;
  noteTotal: number;
  noteServerContext: string;
  noteLoadingMore: boolean;
  noteError: string | undefined;
}

const noNotes = {
  noteStatus: 'idle' as SearchStatus,
  noteItems: [] as SearchHit[],
  noteHasMore: false,
  noteTotal: 0,
  noteServerContext: '',
  noteError: undefined,
};

const initialState: SearchState = {
  keyword: '',
  history: [],
  status: 'idle',
  items: [],
  hasMore: false,
  total: 0,
  serverContext: '',
  loadingMore: false,
  error: undefined,
  ...noNotes,
  noteLoadingMore: false,
};

declare module '../foundation/store/appState' {
  interface AppState {
    search: SearchState;
  }
}

const slice = createSlice({
  name: 'search',
  initialState,
  reducers: {
    setSearching(state, { payload }: PayloadAction<{ keyword: string }>) {
      state.status = 'loading';
      state.keyword = payload.keyword;
      state.error = undefined;
    },
    setResults(state, { payload }: PayloadAction<SearchPage & { total: number }>) {
      state.status = 'loaded';
      state.items = payload.items;
      state.hasMore = payload.hasMore;
      state.total = payload.total;
      state.serverContext = payload.serverContext;
      state.error = undefined;
    },
    setLoadingMore(state) {
      state.loadingMore = true;
    },
    appendResults(state, { payload }: PayloadAction<SearchPage>) {
      state.status = 'loaded';
      state.items = [...plain(state.items), ...payload.items];
      state.hasMore = payload.hasMore;
      state.serverContext = payload.serverContext;
      state.error = undefined;
      state.loadingMore = false;
    },
    clearLoadingMore(state) {
      state.loadingMore = false;
    },
    setError(state, { payload }: PayloadAction<{ error: string }>) {
      state.status = 'error';
      state.error = payload.error;
    },
    setHistory(state, { payload }: PayloadAction<{ history: string[] }>) {
      state.history = payload.history;
    },
    /** The total counts all hits on the server, loaded or not. */
    removeItems(state, { payload }: PayloadAction<{ keys: string[] }>) {
      state.items = without(state.items, payload.keys, item => item.key);
      state.total = Math.max(0, state.total - payload.keys.length);
    },
    clearResults: ({ history }) => ({ ...initialState, history }),
    setNoteSearching(state, { payload }: PayloadAction<{ keyword: string }>) {
      state.noteStatus = 'loading';
      state.keyword = payload.keyword;
      state.noteError = undefined;
    },
    setNoteResults(state, { payload }: PayloadAction<SearchPage & { total: number }>) {
      state.noteStatus = 'loaded';
      state.noteItems = payload.items;
      state.noteHasMore = payload.hasMore;
      state.noteTotal = payload.total;
      state.noteServerContext = payload.serverContext;
      state.noteError = undefined;
    },
    setNoteLoadingMore(state) {
      state.noteLoadingMore = true;
    },
    appendNoteResults(state, { payload }: PayloadAction<SearchPage>) {
      state.noteStatus = 'loaded';
      state.noteItems = [...plain(state.noteItems), ...payload.items];
      state.noteHasMore = payload.hasMore;
      state.noteServerContext = payload.serverContext;
      state.noteError = undefined;
      state.noteLoadingMore = false;
    },
    clearNoteLoadingMore(state) {
      state.noteLoadingMore = false;
    },
    setNoteError(state, { payload }: PayloadAction<{ error: string }>) {
      state.noteStatus = 'error';
      state.noteError = payload.error;
    },
    clearNoteResults(state) {
      patch(state, noNotes);
    },
    reset: () => initialState,
  },
});

export const searchActions = slice.actions;
export const searchReducer = slice.reducer;
