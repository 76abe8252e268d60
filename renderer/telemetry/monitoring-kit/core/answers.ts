/*
 * Reads what a service says inside its answers: a return code from a body, a capped text of a body
 * for reports, and the first event of a stream piece. The code comes from the asynchronous handler
 * if there is one, else from the synchronous one, else from a field of the JSON body. Bodies that
 * can't be read give a neutral result instead of an error.
 */
import { type Fields, isPlainRecord } from '../../../../common/isRecord';
import { depthStringify } from './texts';

const codeNames = ['ret', 'retcode', 'code', 'errcode'];
const longestBody = 102_400;

export interface ReturnCode {
  code: string;
  isErr: boolean;
}

type Handler = (...given: unknown[]) => unknown;
const isHandler = (value: unknown): value is Handler => typeof value === 'function';

/** What the service says of the request, beside the status. */
export async function retCodeParser(
  body: string,
  { retCodeHandler, retCodeHandlerAsync, ret }: Fields,
  { url, ctx, payload }: { url: string; ctx: unknown; payload: unknown },
): Promise<ReturnCode> {
  const unknown = { code: 'unknown', isErr: false };
  try {
    if (isHandler(retCodeHandlerAsync)) {
      // The await keeps a rejection inside this try; returned bare, the promise would pass the
      // catch by.
      return await new Promise(resolve => {
        retCodeHandlerAsync(body, url, ctx, (answer: unknown) =>
          resolve({ ...unknown, ...(answer as ReturnCode) }),
        );
      });
    }
    if (isHandler(retCodeHandler)) {
      return { ...unknown, ...(retCodeHandler(body, url, ctx, payload) as ReturnCode) };
    }
    const names = Array.isArray(ret) ? ret.map(name => String(name).toLowerCase()) : codeNames;
    const answer: unknown = JSON.parse(body);
    // The body's own order decides, not that of the names: {"code":1,"ret":0} gives 1.
    const found =
      isPlainRecord(answer) && Object.entries(answer).find(([name]) => names.includes(name.toLowerCase()));
    if (!found || found[1] === '' || found[1] === '未知') return unknown;
    const code = String(found[1]);
    return { code, isErr: code !== '0' && code !== 'unknown' };
  } catch {
    return unknown;
  }
}

/** A body as it may be read in a report. */
export function bodyText(body: unknown, handler: unknown, address: string): string {
  try {
    // A handler that gives null or undefined leaves the text empty.
    const shown = isHandler(handler) ? (handler(body, address) ?? '') : (body ?? '');
    return depthStringify(shown).slice(0, longestBody);
  } catch {
    return '';
  }
}

export interface StreamEvent {
  data: string;
  event: string;
  id: string;
  retry?: number;
}

/** The first event in a piece of an event stream. */
export function parseSseChunk(chunk: string): StreamEvent {
  const event: StreamEvent = { data: '', event: '', id: '' };
  for (const line of chunk.split('\n\n', 1)[0]!.split('\n')) {
    // Only the first colon divides, so "data: b: c" has the value "b: c". A line without a colon
    // gets an empty name and is passed over.
    const [, name = '', value = ''] = /^([^:]*): ?(.*)$/.exec(line) ?? [];
    const field = name.toLowerCase();
    if (field === 'data') event.data += event.data ? `\n${value}` : value;
    else if (field === 'event' || field === 'id') event[field] = value;
    else if (field === 'retry' && /^\d/.test(value)) event.retry = Number.parseInt(value, 10);
  }
  return event;
}
