import { command, commandsOf } from './command';

/** The account's independent password. */
export const harbelPwd = commandsOf('harbelPwd', {
  PwdAdd: command<{ pwd_md5: string }, { pwd_token?: string }>(11002),
  PwdVerify: command<PwdVerifyRequest, { cs_sig: string; pwd_token?: string }>(11005),
});

export interface PwdVerifyRequest {
  /** Lower-case hex. */
  pwd_md5: string;
  is_get_pwd_token?: boolean;
}
