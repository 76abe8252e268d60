import { rsaEncryptHex, sha1Hex } from '../../foundation/crypto';

interface Sealing {
  /** The service's, fetched anew for each command: it changes, and old ones are refused. */
  publicKey: string;
  uid: string;
  now: number;
}

/**
 * The only form in which a password leaves the page. It is never the same twice, so only the service can compare.
 */
export function sealPassword(password: string, { publicKey, uid, now }: Sealing): Promise<string> {
  const time = String(Math.trunc(now / 1000));
  return rsaEncryptHex(publicKey, JSON.stringify({ password: sha1Hex(password + uid), uin: uid, time }));
}
