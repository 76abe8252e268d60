import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface OpeningFile {
  status: string;
  progress: number;
  fileName: string;
}

export interface NativeOpenState {
  /** Files on their way into a local application, by file id. */
  openingFiles: Record<string, OpeningFile>;
}

const initialState: NativeOpenState = { openingFiles: {} };

declare module '../foundation/store/appState' {
  interface AppState {
    nativeOpen: NativeOpenState;
  }
}

const slice = createSlice({
  name: 'nativeOpen',
  initialState,
  reducers: {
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
