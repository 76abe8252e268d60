/*
 * Reads range, length and encoding headers into plain values, so that an answer can be compared
 * with what was asked. Header text is first reduced to one value and to whole numbers, and spans
 * are then checked for their order and size. A missing range yields undefined, one that can't be
 * read yields 'unparsed', and an unreadable length raises a flag.
 */
import type { IncomingHttpHeaders } from 'node:http';

interface ByteRange {
  start: number;
  end: number;
  /** Of the whole file; none while the server doesn't know it. */
  size?: number;
}

/** What the head of an answer says of its body. */
export interface AnswerFacts {
  range?: ByteRange | 'unparsed';
  declaredBytes?: number;
  invalidDeclaredLength: boolean;
  encoded: boolean;
}

type Header = string | string[] | undefined;

export function responseFactsOf(headers: IncomingHttpHeaders): AnswerFacts {
  const length = single(headers['content-length']);
  const declaredBytes = length === undefined ? undefined : decimal(length);
  const encoding = single(headers['content-encoding'])?.trim().toLowerCase();
  return {
    range: parseContentRange(headers['content-range']),
    declaredBytes,
    invalidDeclaredLength: length !== undefined && declaredBytes === undefined,
    encoded: Boolean(encoding) && encoding !== 'identity',
  };
}

/** An open range has no end. */
export function parseRequestRange(
  headers: Record<string, string>,
): { start: number; end?: number } | 'unparsed' | undefined {
  const name = Object.keys(headers).find(name => name.toLowerCase() === 'range');
  if (name === undefined) return undefined;
  // No match leaves empty text, which `decimal` refuses, so "bytes=-500" and lists of ranges come
  // out as 'unparsed'.
  const [, first = '', last = ''] = /^bytes=(\d+)-(\d*)$/i.exec(headers[name]!.trim()) ?? [];
  const start = decimal(first);
  if (start === undefined) return 'unparsed';
  if (!last) return { start };
  const end = decimal(last);
  return end === undefined || !isSpan(start, end) ? 'unparsed' : { start, end };
}

function parseContentRange(header: Header): ByteRange | 'unparsed' | undefined {
  const value = single(header);
  if (value === undefined) return undefined;
  const [, first = '', last = '', whole = ''] = /^bytes (\d+)-(\d+)\/(\d+|\*)$/i.exec(value.trim()) ?? [];
  const start = decimal(first);
  const end = decimal(last);
  if (start === undefined || end === undefined || !isSpan(start, end)) return 'unparsed';
  if (whole === '*') return { start, end };
  const size = decimal(whole);
  // Positions count from 0, so the last one must lie below the size: 10-19/20 passes, 10-19/19
  // doesn't.
  return size === undefined || size <= end ? 'unparsed' : { start, end, size };
}

/** Nothing for a weak one: it says nothing of the single bytes. */
export function strongEtagOf(header: Header): string | undefined {
  const value = single(header)?.trim();
  return value && /^"[^"\s]*"$/.test(value) ? value : undefined;
}

/**
 * A header with several values counts as missing, since no single one can be picked.
 */
const single = (header: Header): string | undefined =>
  Array.isArray(header) ? (header.length === 1 ? header[0] : undefined) : header;

function decimal(text: string): number | undefined {
  // The pattern comes first because Number would take '' as 0 and '1e3' as 1000.
  const value = /^\s*\d+\s*$/.test(text) ? Number(text) : Number.NaN;
  return Number.isSafeInteger(value) ? value : undefined;
}

const isSpan = (start: number, end: number): boolean => end >= start && Number.isSafeInteger(end - start + 1);
