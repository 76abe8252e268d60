import { command, commandsOf, deed, type Empty } from './command';

/** The account's independent password. It travels as its MD5 in lower-case hex. */
export const harbelPwd = commandsOf('harbelPwd', {
  PwdQuery: command<Empty, { pwd_open: boolean }>(11001),
  PwdAdd: deed<{ pwd_md5: string }, { pwd_token?: string }>(11002),
  PwdDelete: deed<{ pwd_md5: string }, Empty>(11003),
  PwdModify: deed<{ old_pwd_md5: string; new_pwd_md5: string }, { pwd_token?: string }>(11004),
  PwdVerify: deed<PwdVerifyRequest, { cs_sig: string; pwd_token?: string }>(11005),
});

export interface PwdVerifyRequest {
  pwd_md5: string;
  is_get_pwd_token?: boolean;
}
