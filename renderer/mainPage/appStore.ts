import { albumReducer } from '../album/albumSlice';
import { diskRecycleReducer } from '../drive/diskRecycleSlice';
import { diskReducer } from '../drive/diskSlice';
import { feedReducer } from '../feed/feedSlice';
import { collectionReducer } from '../files/collection/collectionSlice';
import { libraryReducer } from '../files/library/librarySlice';
import { authReducer } from '../foundation/account/authSlice';
import { type LoginReport, reportLogins } from '../foundation/account/reportLogins';
import { userReducer } from '../foundation/account/userSlice';
import { createPageStore } from '../foundation/store/createPageStore';
import { noteReducer } from '../note/noteSlice';
import { safeBoxReducer } from '../safebox/safeBoxSlice';
import { searchReducer } from '../search/searchSlice';
import { shareDirReducer } from '../share/shareDirSlice';
import { shareReducer } from '../share/shareSlice';
import { nativeOpenReducer } from '../transfer/nativeEdit/nativeOpenSlice';
import { transferReducer } from '../transfer/transferSlice';
import { versionReducer } from '../update/versionSlice';

const reducers = {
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

/** The store of the main page, which has every slice. */
export const createAppStore = ({ loginReport }: { loginReport?: LoginReport } = {}) =>
  createPageStore(reducers, ...(loginReport ? [reportLogins(loginReport)] : []));
