import { createHash, randomBytes, randomInt, scryptSync, timingSafeEqual } from 'node:crypto';

export const newKey = () => randomBytes(16).toString('hex');

const signs = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** For addresses that people hand around: short enough for a small QR picture. */
export const newLinkKey = () => Array.from({ length: 22 }, () => signs[randomInt(signs.length)]).join('');

export const digestOf = (secret: string) => createHash('sha256').update(secret).digest('hex');

/** Takes as long for any text, so that nobody learns how much of a guess was right. */
export function isSame(given: string, right: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(right)];
  return a.length === b.length && timingSafeEqual(a, b);
}

/** The form in which clients send a password. */
export const md5Of = (password: string) => createHash('md5').update(password).digest('hex');

export function hashPassword(password: string): { salt: Buffer; hash: Buffer } {
  const salt = randomBytes(16);
  return { salt, hash: scryptSync(password, salt, 32) };
}

export const isPassword = (password: string, salt: Buffer, hash: Buffer) =>
  timingSafeEqual(scryptSync(password, salt, 32), hash);
