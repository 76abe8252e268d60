/*
 * Makes the trace header for an outgoing request and reads trace and span back from headers.
 * Writing depends on the wanted and ignored addresses; reading takes the first known header that
 * has a value.
 */
import { isWanted } from './addresses';
import { generateSpanId, generateTraceId } from './identifiers';

/**
 * The order is also the precedence in readTrace.
 */
export const traceHeaders = ['sw8', 'traceparent', 'b3', 'sentry-trace'] as const;
export type TraceHeader = (typeof traceHeaders)[number];

const base64 = (text: string) => btoa(text);

const makers: Record<TraceHeader, (version: string) => string> = {
  traceparent: () => `00-${generateTraceId()}-${generateSpanId()}-01`,
  b3: () => `${generateTraceId()}-${generateSpanId()}-1`,
  'sentry-trace': () => `${generateTraceId()}-${generateSpanId()}-1`,
  // Base64 has no hyphen, so the parts can be split again. encodeURI keeps the path within what
  // btoa accepts.
  sw8: version =>
    [
      ...['1', base64(generateTraceId()), base64(generateTraceId()), '1'],
      ...['oxwell', version, encodeURI(location.pathname), location.host].map(base64),
    ].join('-'),
};

/** Lets the service find this request in its own records. */
export function traceHeaderFor(
  address: string,
  { type, urls, ignored }: { type: string; urls?: unknown; ignored?: unknown },
  version: string,
): { name: string; value: string } | undefined {
  if (!isWanted(address, urls, ignored)) return undefined;
  if (type in makers) return { name: type, value: makers[type as TraceHeader](version) };
  console.warn(`this trace key ${type} is not supported`);
  return undefined;
}

/** The trace and the span that a request names. */
export function readTrace(
  headerOf: (name: string) => string | null | undefined,
): [trace: string, span: string] {
  const name = traceHeaders.find(header => headerOf(header));
  const parts = name ? headerOf(name)!.split('-') : [];
  // These two begin with a part that isn't the trace: 00-t-s-01 gives t and s.
  const [trace = '', span = ''] = name === 'sw8' || name === 'traceparent' ? parts.slice(1) : parts;
  try {
    // atob throws on text that isn't base64, and the pair is then empty.
    return name === 'sw8' ? (trace ? [atob(trace), atob(span)] : ['', '']) : [trace, span];
  } catch {
    return ['', ''];
  }
}
