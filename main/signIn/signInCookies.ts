import { setTimeout as wait } from 'node:timers/promises';
import type { Config } from '../../common/config';
import type { ShellSession } from '../../shell/types';
import { type CapturedCredential, cookiesOfCredential, credentialOfCookies } from './credentialParsers';

const retries = 5;
const retryStepMs = 300;
const keptSeconds = 30 * 86400;

/** The cookies of a Yelk sign-in can come a little later than the news of it. */
export async function awaitCredentialCookies(
  session: ShellSession,
  siteAddress: string,
  about: { isOver(): boolean; retries(text: string): void },
): Promise<CapturedCredential | undefined> {
  for (let retry = 1; ; retry++) {
    const credential = await readCredentialCookies(session, siteAddress);
    if (credential || retry > retries || about.isOver()) return credential;
    about.retries(`${retryStepMs * retry}ms 后重试(${retry}/${retries})`);
    await wait(retryStepMs * retry);
    if (about.isOver()) return undefined;
  }
}

async function readCredentialCookies(
  session: ShellSession,
  siteAddress: string,
): Promise<CapturedCredential | undefined> {
  return credentialOfCookies(await session.cookiesFor(siteAddress).catch(() => []));
}

/**
 * Gives the browser the account's cookies as its sign-in had left them: the browser keeps none on the disk. The page
 * of a sign-in at Yelk has set them all for the whole product, other sign-ins only those of the site.
 */
export async function restoreSignInCookies(
  session: ShellSession,
  { siteAddress, webDomain }: Config,
  credential: CapturedCredential,
): Promise<void> {
  const attributes = {
    path: '/',
    secure: true,
    httpOnly: false,
    expires: Math.floor(Date.now() / 1000) + keptSeconds,
  };
  const ofSite = { ...attributes, domain: new URL(siteAddress).hostname, sameSite: 'Lax' } as const;
  const ofProduct = { ...attributes, domain: `.${webDomain}`, sameSite: 'None' } as const;
  const set = [
    { name: 'uid', value: credential.uid, ...ofSite },
    { name: 'uid_key', value: credential.uidKey, ...ofSite },
    ...(credential.uin ? cookiesOfCredential(credential).map(cookie => ({ ...cookie, ...ofProduct })) : []),
  ];
  await Promise.all(set.map(cookie => session.setCookie(cookie)));
}
