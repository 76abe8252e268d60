import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { authActions } from '../foundation/account/authSlice';
import type { DirSnapshot } from './records';

/** The folder open in the all-files page. */
export interface DiskState {
  status: 'idle' | 'loading' | 'fulfilled' | 'rejected';
  /** After a failure: what was known of the folder before. */
  current: DirSnapshot | null;
  errorMessage: string | null;
  errorReason: string | null;
  /** The folder was to be shown, but there is none any more. */
  goneDirKey: string | null;
}

const initialState: DiskState = {
  status: 'idle',
  current: null,
  errorMessage: null,
  errorReason: null,
  goneDirKey: null,
};

export interface ListFailure {
  message: string;
  reason: string;
  goneDirKey?: string;
}

declare module '../foundation/store/appState' {
  interface AppState {
    disk: DiskState;
  }
}

const slice = createSlice({
  name: 'disk',
  initialState,
  reducers: {
    listStarted(state) {
      state.status = 'loading';
      state.errorMessage = null;
      state.errorReason = null;
      state.goneDirKey = null;
    },
    /** Nobody changes the lists of a snapshot in place, so the same list means the same rows. */
    listFulfilled(state, { payload }: PayloadAction<DirSnapshot>) {
      state.status = 'fulfilled';
      state.current = payload;
      state.goneDirKey = null;
    },
    listRejected(state, { payload }: PayloadAction<ListFailure>) {
      const { message, reason, goneDirKey = null } = payload;
      state.status = 'rejected';
      state.errorMessage = message;
      state.errorReason = reason;
      state.goneDirKey = goneDirKey;
      // Half a listing would pass for the folder.
      if (state.current?.hasMore || goneDirKey) state.current = null;
    },
    snapshotPatched(state, { payload }: PayloadAction<Partial<DirSnapshot>>) {
      if (state.current) Object.assign(state.current, payload);
    },
    reset: () => initialState,
  },
  extraReducers: builder =>
    builder
      .addCase(authActions.loginFulfilled, () => initialState)
      .addCase(authActions.loggedOut, () => initialState),
});

export const diskActions = slice.actions;
export const diskReducer = slice.reducer;
