import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import type { AppStore } from '../foundation/store/appState';

const key = 'independentPassword';

/** Whether the account had an independent password when its information was last seen, perhaps in an earlier run. */
export const hadIndependentPassword = (storage: UserScopedStorage | undefined) =>
  storage?.getString(key) === 'open';

/** Without this memory, cutting the network would open the files of an account with an independent password. */
export function rememberIndependentPassword(store: AppStore, storage: UserScopedStorage): () => void {
  return store.subscribe(() => {
    const { info } = store.getState().user;
    if (!info || !storage.hasUid() || info.isPwdOpen === hadIndependentPassword(storage)) return;
    if (info.isPwdOpen) storage.setString(key, 'open');
    else storage.removeKey(key);
  });
}
