import { untouchedFetch } from '../hooks/fetchHook';
import { readText } from './readText';

export interface KitRequest {
  address: string;
  method: 'GET' | 'POST';
  payload?: string | Uint8Array<ArrayBuffer>;
  headers?: Record<string, string>;
}

const longestMs = 5000;
/** Of an answer, in bytes: collectors have little to say. */
const mostRead = 8 * 1024;
let framePainted: Promise<void> | undefined;

/** The kit's work begins after it, so that nobody waits longer for the page. */
function firstFrame(): Promise<void> {
  framePainted ??= new Promise(resolve => {
    setTimeout(resolve, longestMs);
    const observer = new PerformanceObserver(() => {
      observer.disconnect();
      resolve();
    });
    observer.observe({ type: 'paint', buffered: true });
  });
  return framePainted;
}

/** Below everything that a person waits for. Fails when the collector doesn't take it. */
export async function request({ address, method, payload, headers }: KitRequest): Promise<string> {
  await firstFrame();
  const answer = await untouchedFetch(address, {
    method,
    body: payload,
    headers,
    credentials: 'omit',
    priority: 'low',
    signal: AbortSignal.timeout(longestMs),
  });
  const text = await readText(answer.body, mostRead);
  if (!answer.ok) throw new Error(`The collector answered ${answer.status}`);
  return text;
}

/** The collector can't tell the levels apart. */
export async function gzip(text: string): Promise<Uint8Array<ArrayBuffer>> {
  // Nothing is sent before the first frame, which must not wait for this.
  await firstFrame();
  // Not as a blob: for one the page stands still until the browser has heard of it.
  const packed = new Response(text).body!.pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(packed).arrayBuffer());
}
