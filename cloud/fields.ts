import { Refusal } from './refusal';

/** A request can hold anything, whatever its type says. */
export function text(value: string | undefined): string {
  if (typeof value !== 'string') throw new Refusal(199004);
  return value;
}

export function sha(value: string | undefined): string {
  if (!/^[0-9a-f]{40}$/.test(text(value))) throw new Refusal(199004);
  return text(value);
}

export function list<Item>(value: Item[] | undefined): Item[] {
  if (value === undefined) return [];
  if (!Array.isArray(value) || !value.every(item => typeof item === 'object' && item))
    throw new Refusal(199004);
  return value;
}

/** Kept between the two ends. */
export function whole(value: number | undefined, { from, to, or }: { from: number; to: number; or: number }) {
  if (value === undefined) return or;
  if (!Number.isSafeInteger(value)) throw new Refusal(199004);
  return Math.min(to, Math.max(from, value));
}

/** 0 or more, and 0 unless it is sent. */
export const natural = (value: number | undefined) =>
  whole(value, { from: 0, to: Number.MAX_SAFE_INTEGER, or: 0 });
