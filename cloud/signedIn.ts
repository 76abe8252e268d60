import type { Cloud } from './Cloud';
import type { CloudRequest } from './CloudRequest';
import type { Account } from './store/AccountTable';
import { digestOf } from './store/secrets';

/** By what the store knows the session that the cookies hold. */
export const sessionOf = ({ cookies }: CloudRequest): string => digestOf(cookies.get('uid_key') ?? '');

/** The account whose session the cookies hold. */
export function signedIn({ cookies }: CloudRequest, { store }: Cloud): Account | undefined {
  const uid = Number(cookies.get('uid'));
  const key = cookies.get('uid_key');
  return key && store.sessions.isValid(uid, key) ? store.accounts.get(uid) : undefined;
}
