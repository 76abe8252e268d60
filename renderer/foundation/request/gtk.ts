import { tokenHash } from '../../../common/tokenHash';

/** The anti-forgery number of a command. On the desktop the host puts the session's own in its place. */
export function computeGtk(uid: string): number {
  const cookie = /(?:^|; )hbctoken=([^;]*)/.exec(globalThis.document?.cookie ?? '')?.[1];
  const token = Number(cookie?.trim());
  return Number.isFinite(token) && token > 0 ? token : tokenHash(uid + Date.now());
}
