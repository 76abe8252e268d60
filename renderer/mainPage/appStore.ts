import { configureStore, type Reducer } from '@reduxjs/toolkit';
import { setAutoFreeze } from 'immer';
import { albumReducer } from '../album/albumSlice';
import { diskRecycleReducer } from '../drive/diskRecycleSlice';
import { diskReducer } from '../drive/diskSlice';
import { feedReducer } from '../feed/feedSlice';
import { collectionReducer } from '../files/collection/collectionSlice';
import { libraryReducer } from '../files/library/librarySlice';
import { authReducer } from '../foundation/account/authSlice';
import { type LoginReport, reportLogins } from '../foundation/account/reportLogins';
import { userReducer } from '../foundation/account/userSlice';
import type { AppState, AppStore } from '../foundation/store/appState';
import { noteReducer } from '../note/noteSlice';
import { safeBoxReducer } from '../safebox/safeBoxSlice';
import { searchReducer } from '../search/searchSlice';
import { shareDirReducer } from '../share/shareDirSlice';
import { shareReducer } from '../share/shareSlice';
import { nativeOpenReducer } from '../transfer/nativeEdit/nativeOpenSlice';
import { transferReducer } from '../transfer/transferSlice';
import { versionReducer } from '../update/versionSlice';

// Freezing, and the checks below, walk through every listing at every action.
setAutoFreeze(false);

/** A slice without its reducer here fails the type check. */
const reducers: { [Name in keyof AppState]: Reducer<AppState[Name]> } = {
  album: albumReducer,
  auth: authReducer,
  collection: collectionReducer,
  disk: diskReducer,
  diskRecycle: diskRecycleReducer,
  feed: feedReducer,
  library: libraryReducer,
  nativeOpen: nativeOpenReducer,
  note: noteReducer,
  safeBox: safeBoxReducer,
  search: searchReducer,
  share: shareReducer,
  shareDir: shareDirReducer,
  transfer: transferReducer,
  user: userReducer,
  version: versionReducer,
};

/** All state that services and screens of the page share. Services write it, screens only read. */
export function createAppStore({ loginReport }: { loginReport?: LoginReport } = {}): AppStore {
  return configureStore({
    reducer: reducers,
    middleware: getDefaults => {
      const defaults = getDefaults({ thunk: false, immutableCheck: false, serializableCheck: false });
      return loginReport ? defaults.concat(reportLogins(loginReport)) : defaults;
    },
    // The store holds the token of the safe box.
    devTools: import.meta.env?.DEV ?? false,
  });
}
