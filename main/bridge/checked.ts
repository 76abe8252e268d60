import { type Fields, isRecord } from '../../common/isRecord';

/** What handlers demand of a page's arguments; the message of a refusal reaches the page. */

export function text(value: unknown): string {
  if (typeof value === 'string') return value;
  throw new TypeError('A text was expected');
}

export function record(value: unknown): Fields {
  if (isRecord(value)) return value;
  throw new TypeError('A record was expected');
}

export function list(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  throw new TypeError('A list was expected');
}

export const texts = (value: unknown): string[] => list(value).map(text);

export const textOrNothing = (value: unknown) => (typeof value === 'string' ? value : undefined);

export const numberOrNothing = (value: unknown) => (typeof value === 'number' ? value : undefined);

/** Of a file, in bytes. */
export function size(value: unknown): number {
  if (Number.isSafeInteger(value) && (value as number) >= 0) return value as number;
  throw new TypeError('A size was expected');
}
