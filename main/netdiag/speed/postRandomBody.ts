import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { type ClientRequest, request as httpRequest } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { lookupAsBrowsers } from '../../../shell/loopback';

/** Small, so that slow lines are seen to move. */
const chunkSize = 16 * 1024;

/** Past any proxy. Answers the status. */
export async function postRandomBody(
  address: string,
  size: number,
  signal: AbortSignal,
  onSent: (bytes: number) => void,
): Promise<number> {
  const send = address.startsWith('https:') ? httpsRequest : httpRequest;
  const request = send(address, {
    method: 'POST',
    headers: { 'content-type': 'application/octet-stream', 'content-length': size },
    agent: false,
    lookup: lookupAsBrowsers,
    signal,
  });
  const answered = once(request, 'response', { signal });
  // Whoever refuses needn't read the body: then the writing fails, or never ends.
  write(request, size, onSent).catch(() => {});
  const [response] = await answered;
  request.destroy();
  return response.statusCode;
}

async function write(request: ClientRequest, size: number, onSent: (bytes: number) => void): Promise<void> {
  const chunk = randomBytes(chunkSize);
  for (let left = size; left > 0 && !request.destroyed; left -= chunk.length) {
    const part = chunk.subarray(0, left);
    await new Promise<void>((resolve, reject) => {
      request.write(part, error => (error ? reject(error) : resolve()));
    });
    onSent(part.length);
  }
  request.end();
}
