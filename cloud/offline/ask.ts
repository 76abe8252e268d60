import { Refusal } from '../refusal';

export const unsupported = () => new Refusal(25300, '暂不支持该链接');
export const deadLink = () => new Refusal(25300, '链接已失效');

/**
 * What a foreign server answers, without an end to the waiting as long as something comes. Its body may never end:
 * whoever reads it has to stop.
 */
export async function ask(url: string, signal: AbortSignal, headers = {}): Promise<Response> {
  if (!/^https?:/i.test(url)) throw unsupported();
  const answer = await fetch(url, {
    // A signal of its own: each request goes on listening for a while, and a torrent takes thousands.
    signal: AbortSignal.any([signal]),
    // What is packed only for its way would arrive unpacked, with another size than the server says.
    headers: { 'accept-encoding': 'identity', ...headers },
  });
  if (answer.ok) return answer;
  await answer.body?.cancel();
  throw deadLink();
}
