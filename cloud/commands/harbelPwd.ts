import type { harbelPwd } from '../../common/wire/harbelPwd';
import { text } from '../fields';
import { Refusal } from '../refusal';
import type { Store } from '../store/Store';
import { newKey } from '../store/secrets';
import type { Rows } from './row';

export const pwdRows: Rows<typeof harbelPwd> = {
  PwdQuery: ({ hasPassword }) => ({ pwd_open: hasPassword }),

  PwdAdd({ uid, hasPassword }, { pwd_md5 }, { store }) {
    if (hasPassword) throw new Refusal(1901);
    store.accounts.setPassword(uid, md5(pwd_md5));
    return { pwd_token: newKey() };
  },

  PwdDelete({ uid }, { pwd_md5 }, { store }) {
    check(uid, pwd_md5, store);
    store.accounts.setPassword(uid, null);
    return {};
  },

  PwdModify({ uid }, { old_pwd_md5, new_pwd_md5 }, { store }) {
    const password = md5(new_pwd_md5);
    check(uid, old_pwd_md5, store);
    store.accounts.setPassword(uid, password);
    return { pwd_token: newKey() };
  },

  PwdVerify({ uid }, { pwd_md5, is_get_pwd_token }, { store }) {
    check(uid, pwd_md5, store);
    return { cs_sig: newKey(), ...(is_get_pwd_token && { pwd_token: newKey() }) };
  },
};

/** All commands that bring the password count against the one limit. */
function check(uid: number, given: string, { accounts, tries }: Store): void {
  const password = text(given);
  if (!tries.left(uid, 'independentPassword')) throw new Refusal(1905);
  if (accounts.isPassword(uid, password)) return;
  tries.add(uid, 'independentPassword');
  throw new Refusal(1902);
}

function md5(value: string): string {
  if (!/^[0-9a-f]{32}$/.test(text(value))) throw new Refusal(199004);
  return value;
}
