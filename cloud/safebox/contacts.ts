import { text } from '../fields';
import { Refusal } from '../refusal';
import type { SafeBoxRow } from '../store/SafeBoxTable';

export type ContactKind = 'phone' | 'mail';

const phone = /^1[3-9]\d{9}$/;
const mail = /^[a-z0-9]+(?:[._-]+[a-z0-9]+)*@(?:[a-z0-9][a-z0-9-]*[a-z0-9]\.){1,63}[a-z0-9]+$/i;

export function contactKind(verifyType: unknown): ContactKind {
  if (verifyType === 3) return 'phone';
  if (verifyType === 2) return 'mail';
  throw new Refusal(25723);
}

/** As somebody sees it who doesn't know it: 138****5678, ann***@example.com. */
export function masked(kind: ContactKind, contact: string): string {
  if (kind === 'phone') return `${contact.slice(0, 3)}****${contact.slice(-4)}`;
  const at = contact.indexOf('@');
  return `${contact.slice(0, Math.min(3, at - 1))}***${contact.slice(at)}`;
}

/** The number or address that a client names, which may be the masked form of the stored one. */
export function contactNamed(kind: ContactKind, value: string | undefined, box?: SafeBoxRow): string {
  const given = text(value).trim();
  const stored = box?.[kind];
  if (stored && given === masked(kind, stored)) return stored;
  if (given.length > 254 || !(kind === 'phone' ? phone : mail).test(given)) {
    throw new Refusal(kind === 'phone' ? 25720 : 25719);
  }
  return given;
}

/**
 * The one that codes go to when the password is forgotten. It has to come masked, as the client got it: who could ask for
 * whole ones would soon find the hidden digits.
 */
export function storedContact(kind: ContactKind, value: string | undefined, box: SafeBoxRow): string {
  const stored = box[kind];
  if (!stored) throw new Refusal(25726);
  if (text(value) !== masked(kind, stored)) throw new Refusal(kind === 'phone' ? 25725 : 25724);
  return stored;
}
