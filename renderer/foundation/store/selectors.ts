import type { AppState } from './appState';

export const selectAuthStatus = (state: AppState) => state.auth.status;
export const selectAuthError = (state: AppState) => state.auth.errorMessage;
