import type { Dispatch, Store, UnknownAction } from '@reduxjs/toolkit';
import { useSelector } from 'react-redux';
import type { AuthState } from '../account/authSlice';
import type { UserState } from '../account/userSlice';

/**
 * All state that services and screens of a page share. Services write it, screens only read. Each feature adds its own
 * slice, beside its reducer.
 */
export interface AppState {
  auth: AuthState;
  user: UserState;
}

export type AppStore = Store<AppState, UnknownAction>;
export type AppDispatch = Dispatch<UnknownAction>;

export const useAppSelector = useSelector.withTypes<AppState>();
