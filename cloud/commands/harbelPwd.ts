import type { harbelPwd } from '../../common/wire/harbelPwd';
import { text } from '../fields';
import { Refusal } from '../refusal';
import { newKey } from '../store/secrets';
import type { Rows } from './row';

export const pwdRows: Rows<typeof harbelPwd> = {
  PwdVerify({ uid }, { pwd_md5, is_get_pwd_token }, { store }) {
    if (!store.accounts.isPassword(uid, text(pwd_md5))) throw new Refusal(1902);
    return { cs_sig: newKey(), ...(is_get_pwd_token && { pwd_token: newKey() }) };
  },
};
