import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface OpeningFile {
  /** "asked" until the host has taken the file over, then as the host tells it. */
  status: string;
  progress: number;
  fileName: string;
}

export interface NativeOpenState {
  /** Files on their way into a local application, by file id. */
  openingFiles: Record<string, OpeningFile>;
}

const initialState: NativeOpenState = { openingFiles: {} };

declare module '../../foundation/store/appState' {
  interface AppState {
    nativeOpen: NativeOpenState;
  }
}

const slice = createSlice({
  name: 'nativeOpen',
  initialState,
  reducers: {
    openAsked(state, { payload: fileId }: PayloadAction<string>) {
      state.openingFiles[fileId] ??= { status: 'asked', progress: 0, fileName: '' };
    },
    /** Whatever the host has told of the file meanwhile stays. */
    askEnded(state, { payload: fileId }: PayloadAction<string>) {
      if (state.openingFiles[fileId]?.status === 'asked') delete state.openingFiles[fileId];
    },
    setFileStatus(
      state,
      { payload }: PayloadAction<{ fileId: string; status: string } & Partial<OpeningFile>>,
    ) {
      const { fileId, status } = payload;
      const before = state.openingFiles[fileId];
      state.openingFiles[fileId] = {
        status,
        progress: payload.progress ?? before?.progress ?? 0,
        fileName: payload.fileName ?? before?.fileName ?? '',
      };
    },
    removeFile(state, { payload }: PayloadAction<string>) {
      delete state.openingFiles[payload];
    },
  },
});

export const nativeOpenActions = slice.actions;
export const nativeOpenReducer = slice.reducer;
