/*
 * Falsifies a download as a fault demands, in two halves that have to agree: `spoilHead` changes a
 * copy of the headers, `spoilBody` the bytes.
 */
import type { Answer } from '../route';
import type { Fault } from './Faults';

/** What the head of an answer says of its content. */
export function spoilHead(answer: Answer, { range, content }: Fault): Answer {
  const headers = { ...answer.headers };
  const part = headers['content-range'];
  const length = headers['content-length'];
  if (range === 'shifted' && part) {
    headers['content-range'] = String(part).replace(
      /(\d+)-(\d+)/,
      (_, from, to) => `${Number(from) + 1}-${Number(to) + 1}`,
    );
  }
  // The slice drops the opening quote, so that `"abc"` becomes `"other-abc"`.
  if (content && headers.etag) headers.etag = `"${content}-${String(headers.etag).slice(1)}`;
  if (content === 'longer') {
    // A part keeps its own length and only claims a larger total: `bytes 0-9/50` becomes `bytes
    // 0-9/51`.
    if (part) headers['content-range'] = String(part).replace(/\d+$/, size => String(Number(size) + 1));
    else if (length) headers['content-length'] = String(Number(length) + 1);
  }
  return { ...answer, headers };
}

/** Parts of a longer content end where they were asked to. */
export async function* spoilBody(
  body: AsyncIterable<Buffer>,
  { content }: Fault,
  isPart: boolean,
): AsyncGenerator<Buffer> {
  for await (const chunk of body) {
    if (content === 'other') for (let at = 0; at < chunk.length; at++) chunk[at]! ^= 0xff;
    yield chunk;
  }
  // This byte fills the `content-length` that was raised by one.
  if (content === 'longer' && !isPart) yield Buffer.from('+');
}
