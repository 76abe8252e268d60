import { secretPairs, sensitiveWords } from '../../common/sensitiveWords';

const deepest = 8;
const mask = '***';

const isSensitive = (name: string) => sensitiveWords.some(word => name.toLowerCase().includes(word));

/** Opens the JSON texts inside a value, so that the fields in them are seen too. */
function expandJsonStrings(value: unknown, depth = 0): unknown {
  if (depth > deepest) return value;
  if (typeof value === 'string') {
    if (!/^\s*[{[]/.test(value)) return value;
    try {
      return expandJsonStrings(JSON.parse(value), depth + 1);
    } catch {
      return value;
    }
  }
  return mapValues(value, inner => expandJsonStrings(inner, depth + 1));
}

/** No less of a value than its first letters as JSON show; the rest isn't even looked at. */
export function beginningOf(value: unknown, letters: number): unknown {
  let left = letters;
  const begin = (inner: unknown): unknown => {
    left -= 1;
    if (inner === null || typeof inner !== 'object') return inner;
    const part: [string, unknown][] = [];
    for (const name in inner) {
      if (left <= 0) break;
      if (!Array.isArray(inner)) left -= name.length;
      part.push([name, begin(inner[name as keyof typeof inner])]);
    }
    return Array.isArray(inner) ? part.map(([, each]) => each) : Object.fromEntries(part);
  };
  return begin(value);
}

/** A copy without the values of sensitive fields. */
export function redactForLog(value: unknown, depth = 0): unknown {
  if (depth > deepest) return '<deep>';
  return mapValues(value, (inner, name) =>
    name !== undefined && isSensitive(name) ? inner && mask : redactForLog(inner, depth + 1),
  );
}

function mapValues(value: unknown, map: (inner: unknown, name?: string) => unknown): unknown {
  if (Array.isArray(value)) return value.map(inner => map(inner));
  if (value === null || typeof value !== 'object') return value;
  return Object.fromEntries(Object.entries(value).map(([name, inner]) => [name, map(inner, name)]));
}

export function summariseBodyForLog(value: unknown, limit: number): string | undefined {
  if (value === undefined) return undefined;
  try {
    return cutForLog(JSON.stringify(redactForLog(expandJsonStrings(value))) ?? String(value), limit);
  } catch {
    return '<unserializable>';
  }
}

function cutForLog(text: string, limit: number): string {
  return text.length > limit ? `${text.slice(0, limit)}…(+${text.length - limit} chars)` : text;
}

/** The same for a text that can't be parsed: whatever stands behind a sensitive name. */
export const redactText = (text: string): string =>
  text.replace(secretPairs(sensitiveWords), `$<name>${mask}`);
