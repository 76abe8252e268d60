import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { authActions } from './authSlice';
import type { UserInfo } from './records';

export interface UserState {
  status: 'idle' | 'loading' | 'fulfilled' | 'rejected';
  info: UserInfo | null;
  errorMessage: string | null;
  /** The independent password was entered in this page. */
  secondaryPwdVerified: boolean;
}

const initialState: UserState = {
  status: 'idle',
  info: null,
  errorMessage: null,
  secondaryPwdVerified: false,
};

const slice = createSlice({
  name: 'user',
  initialState,
  reducers: {
    /** As it was last seen; the service has yet to tell how it is now. */
    userRecalled(state, { payload }: PayloadAction<UserInfo>) {
      state.info = payload;
    },
    userStarted(state) {
      state.status = 'loading';
      state.errorMessage = null;
    },
    userFulfilled(state, { payload }: PayloadAction<UserInfo>) {
      state.status = 'fulfilled';
      state.info = payload;
    },
    userRejected(state, { payload }: PayloadAction<string>) {
      state.status = 'rejected';
      state.errorMessage = payload;
    },
    secondaryPwdPassed(state) {
      state.secondaryPwdVerified = true;
    },
    reset: () => initialState,
  },
  extraReducers: builder => builder.addCase(authActions.loggedOut, () => initialState),
});

export const userActions = slice.actions;
export const userReducer = slice.reducer;
