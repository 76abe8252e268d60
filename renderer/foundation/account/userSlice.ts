import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { authActions } from './authSlice';
import type { UserInfo } from './records';

export interface UserState {
  status: 'idle' | 'loading' | 'fulfilled' | 'rejected';
  info: UserInfo | null;
  /** The information is of the last time: the service has yet to tell how the account is now. */
  isRecalled: boolean;
  errorMessage: string | null;
  /** The independent password was entered in this page. */
  secondaryPwdVerified: boolean;
}

const initialState: UserState = {
  status: 'idle',
  info: null,
  isRecalled: false,
  errorMessage: null,
  secondaryPwdVerified: false,
};

const slice = createSlice({
  name: 'user',
  initialState,
  reducers: {
    userRecalled(state, { payload }: PayloadAction<UserInfo>) {
      state.info = payload;
      state.isRecalled = true;
    },
    userStarted(state) {
      state.status = 'loading';
      state.errorMessage = null;
    },
    userFulfilled(state, { payload }: PayloadAction<UserInfo>) {
      state.status = 'fulfilled';
      state.info = payload;
      state.isRecalled = false;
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
