import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { ShareItem } from '../../../share/records';
import { loadingSteps, plain, withNew, without } from '../reducerTools';

interface SharePage {
  items: ShareItem[];
  nextOffset: number;
  finished: boolean;
}

/** The user's share links. */
export interface ShareState extends SharePage {
  loading: boolean;
  error: string | undefined;
  initialized: boolean;
}

export const sharePageSize = 20;

const initialState: ShareState = {
  items: [],
  nextOffset: 0,
  finished: false,
  loading: false,
  error: undefined,
  initialized: false,
};

const slice = createSlice({
  name: 'share',
  initialState,
  reducers: {
    ...loadingSteps,
    reset: () => initialState,
    listFulfilledFirst: (_state, { payload }: PayloadAction<SharePage>) => ({
      ...initialState,
      ...payload,
      initialized: true,
    }),
    listFulfilledMore(state, { payload }: PayloadAction<SharePage>) {
      state.items = withNew(state.items, payload.items, item => item.shareKey);
      state.nextOffset = payload.nextOffset;
      state.finished = payload.finished;
      state.loading = false;
      state.error = undefined;
    },
    itemsRemoved(state, { payload }: PayloadAction<{ shareKeys: string[] }>) {
      state.items = without(state.items, payload.shareKeys, item => item.shareKey);
    },
    pwdUpdated(state, { payload }: PayloadAction<{ shareKey: string; sharePwd: string }>) {
      const item = state.items.find(({ shareKey }) => shareKey === payload.shareKey);
      if (item) item.sharePwd = payload.sharePwd;
    },
    itemPrepended(state, { payload }: PayloadAction<ShareItem>) {
      if (plain(state.items).some(item => item.shareKey === payload.shareKey)) return;
      state.items.unshift(payload);
    },
  },
});

export const shareActions = slice.actions;
export const shareReducer = slice.reducer;
