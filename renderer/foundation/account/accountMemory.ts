import { independentPasswordKey } from '../../../common/independentPassword';
import type { AppStore } from '../store/appState';
import type { UserInfo } from './records';
import { toUserInfo, toUserInfoReply } from './UserApi';
import type { UserScopedStorage } from './UserScopedStorage';

const infoKey = 'account';

/** Whether the account had an independent password when its information was last seen, perhaps in an earlier run. */
export const hadIndependentPassword = (storage: UserScopedStorage | undefined) =>
  storage?.getString(independentPasswordKey) === 'open';

/** From now on this machine shows nothing of the account without it. */
export function noteIndependentPassword(storage: UserScopedStorage, uid = storage.getUid()): void {
  storage.setString(independentPasswordKey, 'open', uid);
  storage.removeKey(infoKey, uid);
}

/**
 * The account as it was last seen, so that nobody waits for the service to see what this machine knows. Nothing for
 * an account with an independent password: that one waits.
 */
export function recallAccount(storage: UserScopedStorage, uid: string): UserInfo | undefined {
  try {
    const info = JSON.parse(storage.getString(infoKey, uid) ?? 'null');
    return isLike(info, toUserInfo(toUserInfoReply({}))) ? info : undefined;
  } catch {
    return undefined;
  }
}

/** Without this memory, cutting the network would also open the files of an account with an independent password. */
export function rememberAccount(store: AppStore, storage: UserScopedStorage): () => void {
  let seen: UserInfo | null = null;
  return store.subscribe(() => {
    const { info } = store.getState().user;
    if (info === seen) return;
    seen = info;
    if (!info || !storage.hasUid()) return;
    if (info.isPwdOpen) noteIndependentPassword(storage);
    else {
      storage.removeKey(independentPasswordKey);
      storage.setString(infoKey, JSON.stringify(info));
    }
  });
}

/** An older client may have kept a record of other fields. */
function isLike<Model>(value: unknown, model: Model): value is Model {
  if (typeof value !== typeof model) return false;
  if (typeof model !== 'object' || model === null) return true;
  return (
    value !== null &&
    Object.entries(model).every(([name, field]) => isLike((value as Record<string, unknown>)[name], field))
  );
}
