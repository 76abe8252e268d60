import type { Middleware } from '@reduxjs/toolkit';
import { type AuthState, authActions } from './authSlice';

export interface LoginReport {
  onSuccess(): void;
  onFail(): void;
}

/** Tells of every sign-in, after the state shows it. */
export const reportLogins =
  ({ onSuccess, onFail }: LoginReport): Middleware<object, { auth: AuthState }> =>
  ({ getState }) =>
  next =>
  action => {
    const before = getState().auth.uin;
    const result = next(action);
    if (authActions.loginFulfilled.match(action) && !before && getState().auth.uin) onSuccess();
    if (authActions.loginRejected.match(action)) onFail();
    return result;
  };
