import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { loadingSteps, patch } from '../foundation/store/reducerTools';
import type { ShareDirDetail, ShareDirEntry, ShareDirGroup } from './records';

/** Folders that several people share, and the one that is open. */
export interface ShareDirState {
  items: ShareDirGroup[];
  loading: boolean;
  error: string | undefined;
  initialized: boolean;
  detail?: ShareDirDetail;
}

type OpenedGroup = Pick<
  ShareDirDetail,
  'groupDirKey' | 'groupName' | 'ownerUin' | 'shareRootDirKey' | 'groupPdirKey' | 'members'
>;

const initialState: ShareDirState = { items: [], loading: false, error: undefined, initialized: false };

/** Another folder of the group: entries of one never stand under the name of another. */
const another = { items: [], hasMore: false, loading: true, error: undefined };

declare module '../foundation/store/appState' {
  interface AppState {
    shareDir: ShareDirState;
  }
}

const slice = createSlice({
  name: 'shareDir',
  initialState,
  reducers: {
    ...loadingSteps,
    /** A failure stays told until the answer is there: the list is asked for again and again. */
    listStarted(state) {
      state.loading = true;
    },
    reset: () => initialState,
    listFulfilled(state, { payload }: PayloadAction<ShareDirGroup[]>) {
      patch(state, { items: payload, loading: false, error: undefined, initialized: true });
    },
    detailStarted(state, { payload }: PayloadAction<OpenedGroup>) {
      state.detail = {
        ...payload,
        ...another,
        path: [{ key: payload.groupDirKey, name: payload.groupName }],
        initialized: false,
      };
    },
    detailFulfilled({ detail }, { payload }: PayloadAction<{ items: ShareDirEntry[]; hasMore: boolean }>) {
      patch(detail, { ...payload, loading: false, error: undefined, initialized: true });
    },
    /** What is known of the folder stays, unless it is gone. */
    detailRejected({ detail }, { payload }: PayloadAction<{ error: string; isGone: boolean }>) {
      patch(detail, { loading: false, error: payload.error, ...(payload.isGone && { items: [] }) });
    },
    detailPathPush({ detail }, { payload }: PayloadAction<{ key: string; name: string }>) {
      if (detail) patch(detail, { ...another, path: [...detail.path, payload] });
    },
    /** Back up to that place of the path. */
    detailPathJump({ detail }, { payload }: PayloadAction<number>) {
      if (detail) patch(detail, { ...another, path: detail.path.slice(0, payload + 1) });
    },
    detailReset(state) {
      delete state.detail;
    },
  },
});

export const shareDirActions = slice.actions;
export const shareDirReducer = slice.reducer;
