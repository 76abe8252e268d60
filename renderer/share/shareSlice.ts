import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { emptyList, type PagedList, pagingSteps, plain, without } from '../foundation/store/reducerTools';
import type { ShareItem } from './records';

export const sharePageSize = 20;

/** The user's share links. */
const initialState: PagedList<ShareItem> = emptyList;

declare module '../foundation/store/appState' {
  interface AppState {
    share: PagedList<ShareItem>;
  }
}

const slice = createSlice({
  name: 'share',
  initialState,
  reducers: {
    ...pagingSteps((item: ShareItem) => item.shareKey),
    reset: () => initialState,
    itemsRemoved(state, { payload }: PayloadAction<{ shareKeys: string[] }>) {
      const items = without(state.items, payload.shareKeys, item => item.shareKey);
      // Those that aren't loaded yet have moved up.
      state.nextOffset -= state.items.length - items.length;
      state.items = items;
    },
    pwdUpdated(state, { payload }: PayloadAction<{ shareKey: string; sharePwd: string }>) {
      const item = state.items.find(({ shareKey }) => shareKey === payload.shareKey);
      if (item) item.sharePwd = payload.sharePwd;
    },
    itemPrepended(state, { payload }: PayloadAction<ShareItem>) {
      if (plain(state.items).some(item => item.shareKey === payload.shareKey)) return;
      state.items.unshift(payload);
      state.nextOffset += 1;
    },
  },
});

export const shareActions = slice.actions;
export const shareReducer = slice.reducer;
