import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { patch } from '../store/reducerTools';
import type { LoginType, SessionUser } from './records';

export interface AuthState {
  status: 'unauthenticated' | 'authenticating' | 'authenticated' | 'expired';
  uin: string | null;
  loginType: LoginType | null;
  user: SessionUser | null;
  errorMessage: string | null;
  webLogoutRequired?: boolean;
}

const initialState: AuthState = {
  status: 'unauthenticated',
  uin: null,
  loginType: null,
  user: null,
  errorMessage: null,
};

const slice = createSlice({
  name: 'auth',
  initialState,
  reducers: {
    loginStarted(state, { payload }: PayloadAction<{ loginType: LoginType }>) {
      state.status = 'authenticating';
      state.loginType = payload.loginType;
      state.errorMessage = null;
    },
    loginFulfilled: (
      state,
      { payload }: PayloadAction<{ uin: string; user: SessionUser; loginType: LoginType }>,
    ) => ({ ...state, ...payload, status: 'authenticated', errorMessage: null }),
    loginRejected(state, { payload }: PayloadAction<string>) {
      state.status = 'unauthenticated';
      state.errorMessage = payload;
    },
    sessionExpired(state) {
      state.status = 'expired';
    },
    loggedOut: () => initialState,
    webLogoutStarted(state) {
      state.webLogoutRequired = true;
    },
    userPatched(state, { payload }: PayloadAction<Partial<SessionUser>>) {
      patch(state.user ?? undefined, payload);
    },
  },
});

export const authActions = slice.actions;
export const authReducer = slice.reducer;
