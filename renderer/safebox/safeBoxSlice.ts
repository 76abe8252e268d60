import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { DiskItem } from '../../common/diskItem';
import { patch, plain } from '../foundation/store/reducerTools';
import type { SafeBoxSetupStatus } from './records';

export interface SafeBoxState {
  setupStatus: SafeBoxSetupStatus;
  /** The safe-box folder and its parent. */
  safeBoxPdirKey: string;
  safeBoxDirKey: string;
  /** Null while the safe box is locked. */
  safeToken: string | null;
  /** The folder shown, its parent and its listing. */
  items: DiskItem[];
  loading: boolean;
  error: string | null;
  currentDirKey: string;
  currentDirName: string;
  currentPpdirKey: string;
  finishFlag: boolean;
}

interface SafeBoxListing {
  items: DiskItem[];
  finishFlag: boolean;
  dirKey: string;
  dirName: string;
  ppdirKey: string;
}

const initialState: SafeBoxState = {
  setupStatus: 'unknown',
  safeBoxPdirKey: '',
  safeBoxDirKey: '',
  safeToken: null,
  items: [],
  loading: false,
  error: null,
  currentDirKey: '',
  currentDirName: '',
  currentPpdirKey: '',
  finishFlag: true,
};

declare module '../foundation/store/appState' {
  interface AppState {
    safeBox: SafeBoxState;
  }
}

const slice = createSlice({
  name: 'safeBox',
  initialState,
  reducers: {
    setSetupStatus(state, { payload }: PayloadAction<SafeBoxSetupStatus>) {
      state.setupStatus = payload;
    },
    setSafeBoxDirKeys(state, { payload }: PayloadAction<{ pdirKey: string; dirKey: string }>) {
      state.safeBoxPdirKey = payload.pdirKey;
      state.safeBoxDirKey = payload.dirKey;
    },
    setSafeToken(state, { payload }: PayloadAction<string | null>) {
      state.safeToken = payload;
    },
    listStarted(state) {
      state.loading = true;
      state.error = null;
    },
    listFulfilled(state, { payload }: PayloadAction<SafeBoxListing>) {
      const { dirKey, dirName, ppdirKey, ...listing } = payload;
      const place = { currentDirKey: dirKey, currentDirName: dirName, currentPpdirKey: ppdirKey };
      patch(state, { ...listing, ...place, loading: false, error: null });
    },
    listMoreFulfilled(state, { payload }: PayloadAction<{ items: DiskItem[]; finishFlag: boolean }>) {
      state.items = [...plain(state.items), ...payload.items];
      state.finishFlag = payload.finishFlag;
      state.loading = false;
    },
    listRejected(state, { payload }: PayloadAction<string>) {
      state.loading = false;
      state.error = payload;
    },
    /** What is known of the account's box itself stays. */
    closed: ({ setupStatus, safeBoxPdirKey, safeBoxDirKey }) => ({
      ...initialState,
      setupStatus,
      safeBoxPdirKey,
      safeBoxDirKey,
    }),
    reset: () => initialState,
  },
});

export const safeBoxActions = slice.actions;
export const safeBoxReducer = slice.reducer;
