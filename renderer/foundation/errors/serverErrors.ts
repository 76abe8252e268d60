import { translateRuntimeText } from '../i18n/i18n';
import { returnCodes } from './returnCodes';

export interface ServerErrorRow {
  /** The Chinese text; the current language's form is looked up when the error is made. */
  message: string;
  level: 'warning' | 'error';
}

const defaultServerErrorMessage = '操作失败，请稍后重试';

function* expand(codes: string): Generator<number> {
  for (const range of codes.split(/,\s+/)) {
    const [first, last = first] = range.split(/(?<=\d)-/).map(Number) as [number, number?];
    for (let code = first; code <= last; code++) yield code;
  }
}

function buildTable(): Readonly<Record<string, ServerErrorRow>> {
  // Without a prototype, so that a code such as "constructor" finds nothing.
  const table: Record<string, ServerErrorRow> = Object.create(null);
  for (const level of ['warning', 'error'] as const) {
    for (const [message, codes] of Object.entries(returnCodes[level])) {
      for (const code of expand(codes)) table[code] = { message, level };
    }
  }
  return table;
}

/** By return code, as a number or as its decimal text. */
export const serverErrorTable = buildTable();

/** What to tell the user about a return code, and how bad it is. The service's own text serves unknown codes. */
export function mapServerError(code?: number | string, serverText?: unknown): ServerErrorRow {
  const row = serverErrorTable[String(code)];
  if (row) return { message: translateRuntimeText(row.message), level: row.level };
  const text = typeof serverText === 'string' ? serverText.trim() : '';
  return { message: text || translateRuntimeText(defaultServerErrorMessage), level: 'error' };
}
