import { randomInt } from 'node:crypto';
import type { Cloud } from '../Cloud';
import type { Answer } from '../route';
import { sessionDays } from '../store/SessionTable';

/** For answers whose address or cookies hold a credential. */
export const secretAnswer = (
  answer: Answer,
  referrerPolicy: 'no-referrer' | 'origin' = 'no-referrer',
): Answer => ({
  ...answer,
  headers: { ...answer.headers, 'cache-control': 'no-store', 'referrer-policy': referrerPolicy },
});

/** For the pages of all the product's hosts, framed ones included. */
export const cookieHeaders = (values: Record<string, string>, { config }: Cloud): string[] =>
  Object.entries(values).map(
    ([name, value]) =>
      `${name}=${value}; Domain=${config.webDomain}; Path=/; Max-Age=${sessionDays * 86400}; SameSite=None; Secure`,
  );

/** The anti-forgery number that later requests repeat. */
export const newToken = () => ({ hbctoken: String(randomInt(1, 2 ** 31)) });
