import { dim, reset } from './colours';

/** A text of several lines as one, so that no text can pass for a line of its own. */
export function onOneLine(text: string): string {
  return text.replace(/[\r\n\v\f\u0085\u2028\u2029]\s*/g, ' | ');
}

export function renderForConsole(values: unknown[]): string {
  return values.map(consoleText).join(' ');
}

export function renderForFile(values: unknown[]): string {
  return values.map(fileText).join(' ');
}

const longestInlineJson = 120;

function consoleText(value: unknown): string {
  if (value instanceof Error) return `${value.message}\n${dim}${value.stack ?? ''}${reset}`;
  const json = jsonOf(value);
  if (json === undefined) return plainText(value);
  return json.length <= longestInlineJson ? json : `\n${JSON.stringify(value, null, 2)}`;
}

function fileText(value: unknown): string {
  if (value instanceof Error) return `${value.message} ${onOneLine(value.stack ?? '')}`;
  return jsonOf(value) ?? plainText(value);
}

/** Nothing for what is no object, and for what has no JSON. */
function jsonOf(value: unknown): string | undefined {
  if (typeof value !== 'object' || value === null) return undefined;
  try {
    return JSON.stringify(value) || undefined;
  } catch {
    return undefined;
  }
}

function plainText(value: unknown): string {
  try {
    return String(value);
  } catch {
    // An object without a prototype has no text at all.
    return Object.prototype.toString.call(value);
  }
}
