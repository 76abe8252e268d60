import type { AppState } from './appStore';

export const selectAuthStatus = (state: AppState) => state.auth.status;
export const selectAuthError = (state: AppState) => state.auth.errorMessage;
export const selectNativeOpenFiles = (state: AppState) => state.nativeOpen.openingFiles;
