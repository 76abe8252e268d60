import { configureStore } from '@reduxjs/toolkit';
import { setAutoFreeze } from 'immer';
import { useSelector } from 'react-redux';
import { type LoginReport, reportLogins } from './reportLogins';
import { albumReducer } from './slices/album';
import { authReducer } from './slices/auth';
import { collectionReducer } from './slices/collection';
import { diskReducer } from './slices/disk';
import { diskRecycleReducer } from './slices/diskRecycle';
import { feedReducer } from './slices/feed';
import { libraryReducer } from './slices/library';
import { nativeOpenReducer } from './slices/nativeOpen';
import { noteReducer } from './slices/note';
import { safeBoxReducer } from './slices/safeBox';
import { searchReducer } from './slices/search';
import { shareReducer } from './slices/share';
import { shareDirReducer } from './slices/shareDir';
import { transferReducer } from './slices/transfer';
import { userReducer } from './slices/user';
import { versionReducer } from './slices/version';

// Freezing, and the checks below, walk through every listing at every action.
setAutoFreeze(false);

/** All state that services and screens of a page share. Services write it, screens only read. */
export function createAppStore({ loginReport }: { loginReport?: LoginReport } = {}) {
  return configureStore({
    reducer: {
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
    },
    middleware: getDefaults => {
      const defaults = getDefaults({ thunk: false, immutableCheck: false, serializableCheck: false });
      return loginReport ? defaults.concat(reportLogins(loginReport)) : defaults;
    },
    // The store holds the token of the safe box.
    devTools: import.meta.env?.DEV ?? false,
  });
}

export type AppStore = ReturnType<typeof createAppStore>;
export type AppState = ReturnType<AppStore['getState']>;
export type AppDispatch = AppStore['dispatch'];

export const useAppSelector = useSelector.withTypes<AppState>();
