/*
 * Turns values into text for reports. safeStringify writes JSON but cuts repeated objects,
 * elements and class instances short, so that a value linked to the page doesn't drag the page
 * along. depthStringify is for reading: it stops at a fixed depth and doesn't escape, so its
 * result need not parse as JSON.
 */
import { isPlainRecord } from '../../../../common/isRecord';

const isElement = (value: unknown): value is Element =>
  typeof Element !== 'undefined' && value instanceof Element;

/** The element by its name, and its id or classes. */
export function selectorName(element: Element | null | undefined): string {
  if (!element) return '';
  const classes = element.getAttribute('class')?.split(/\s+/).filter(Boolean) ?? [];
  // An id replaces the classes: a div with id "a" and class "b" becomes div#a.
  return [
    element.nodeName.toLowerCase(),
    ...(element.id ? [`#${element.id}`] : classes.map(name => `.${name}`)),
  ].join('');
}

/**
 * Any value as text. React hangs the whole page, with all that it shows, on elements and events. So only what was
 * made to carry data is written out.
 */
export function safeStringify(value: unknown): string {
  if (typeof value === 'string') return value;
  if (isElement(value)) return selectorName(value);
  const seen = new Set<unknown>();
  try {
    const text = JSON.stringify(value, (key, inner: unknown) => {
      // JSON.stringify would throw on a bigint.
      if (typeof inner === 'bigint') return String(inner);
      if (typeof inner !== 'object' || inner === null) return inner;
      // The set is never emptied during a run, so an object met a second time is cut even when it
      // is only shared: in {a: x, b: x} the second becomes "[Circular b]".
      if (seen.has(inner)) return `[Circular ${key || 'root'}]`;
      seen.add(inner);
      // The message and stack of an error aren't enumerable, so as a plain object they would be
      // lost.
      if (inner instanceof Error) return `Error.message: ${inner.message} \n  Error.stack: ${inner.stack}`;
      if (isElement(inner)) return selectorName(inner);
      return Array.isArray(inner) || isPlainRecord(inner)
        ? inner
        : `[${inner.constructor?.name ?? 'object'}]`;
    });
    // For undefined, a function or a symbol JSON.stringify returns undefined; the type stands in,
    // as in "[undefined]".
    return text ?? `[${typeof value}]`;
  } catch (error) {
    const { message, stack } = error as Error;
    return `error happen when oxwell stringify: \n ${message} \n ${stack}`;
  }
}

export const stringifyError = (value: unknown): string =>
  value instanceof Error ? safeStringify(value).replaceAll('"', '') : safeStringify(value);

/** For people: three levels of a value, without escapes. */
export function depthStringify(value: unknown, depth = 3): string {
  // At depth 1 nested objects go through String instead, which also ends the walk through a value
  // that contains itself.
  const isDeep = (inner: unknown) => typeof inner === 'object' && inner !== null && depth > 1;
  if (Array.isArray(value)) {
    const items = value.map(item => {
      if (isDeep(item)) return depthStringify(item, depth - 1);
      if (item === undefined || typeof item === 'symbol' || typeof item === 'function') return 'null';
      return typeof item === 'number' || typeof item === 'boolean' ? String(item) : `"${item}"`;
    });
    return `[${items.join(',')}]`;
  }
  if (typeof value !== 'object' || value === null) return String(value);
  // Numbers and booleans get a space and no quotes: {a: 1, b: 'x'} becomes {"a": 1,"b":"x"}.
  const entries = Object.entries(value)
    .filter(([, inner]) => inner !== undefined)
    .map(([key, inner]) => {
      if (isDeep(inner)) return `"${key}":${depthStringify(inner, depth - 1)}`;
      if (typeof inner === 'function') return `"${key}":"function ${inner.name}"`;
      if (typeof inner === 'symbol') return `"${key}":"symbol"`;
      return typeof inner === 'number' || typeof inner === 'boolean'
        ? `"${key}": ${inner}`
        : `"${key}":"${inner}"`;
    });
  return `{${entries.join(',')}}`;
}
