import { setTimeout as wait } from 'node:timers/promises';
import type { ShellSession } from '../../shell/types';
import { type CapturedCredential, credentialOfCookies } from './credentialParsers';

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

/** Signs the product's site in as well, for what pages show of it. */
export async function injectSignInCookies(
  session: ShellSession,
  siteAddress: string,
  { uid, uidKey }: CapturedCredential,
): Promise<void> {
  const attributes = {
    domain: new URL(siteAddress).hostname,
    path: '/',
    sameSite: 'Lax',
    secure: true,
    httpOnly: false,
    expires: Math.floor(Date.now() / 1000) + keptSeconds,
  } as const;
  await session.setCookie({ name: 'uid', value: uid, ...attributes });
  await session.setCookie({ name: 'uid_key', value: uidKey, ...attributes });
}
