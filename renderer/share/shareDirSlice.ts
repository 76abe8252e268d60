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
    reset: () => initialState,
    listFulfilled(state, { payload }: PayloadAction<ShareDirGroup[]>) {
      patch(state, { items: payload, loading: false, error: undefined, initialized: true });
    },
    detailStarted(state, { payload }: PayloadAction<OpenedGroup>) {
      state.detail = {
        ...payload,
        items: [],
        path: [{ key: payload.groupDirKey, name: payload.groupName }],
        loading: true,
        error: undefined,
        initialized: false,
      };
    },
    detailFulfilled({ detail }, { payload }: PayloadAction<{ items: ShareDirEntry[] }>) {
      patch(detail, { items: payload.items, loading: false, error: undefined, initialized: true });
    },
    detailRejected({ detail }, { payload }: PayloadAction<{ error: string }>) {
      patch(detail, { loading: false, error: payload.error });
    },
    detailPathPush({ detail }, { payload }: PayloadAction<{ key: string; name: string }>) {
      if (!detail) return;
      detail.path.push(payload);
      patch(detail, { loading: true, error: undefined });
    },
    /** Back up to that place of the path. */
    detailPathJump({ detail }, { payload }: PayloadAction<number>) {
      if (!detail) return;
      detail.path = detail.path.slice(0, payload + 1);
      patch(detail, { loading: true, error: undefined });
    },
    detailReset(state) {
      delete state.detail;
    },
  },
});

export const shareDirActions = slice.actions;
export const shareDirReducer = slice.reducer;
