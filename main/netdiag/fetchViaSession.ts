import { giveUpAfter } from '../../common/limit';
import type { ShellSession } from '../../shell/types';

const limitMs = 8000;
/** On a slow machine the browser alone takes seconds. How long it needs to find cookies shows how many. */
const timesAsLong = 10;

/** Asks an address just as the client's own requests do, and answers the status as soon as it is known. */
export async function fetchViaSession(
  session: Pick<ShellSession, 'count' | 'cookiesFor'>,
  url: string,
): Promise<number> {
  const began = performance.now();
  const cookies = await session.cookiesFor(url);
  const patienceMs = limitMs + timesAsLong * (performance.now() - began);
  const end = new AbortController();
  const stopLimit = giveUpAfter(patienceMs, () => end.abort(new Error('请求超时')));
  let status: number | undefined;
  const onHead = (answered: number) => {
    status = answered;
    end.abort();
  };
  try {
    const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ');
    await session.count({ url, headers: {}, cookie, signal: end.signal, onHead });
  } catch (error) {
    if (status === undefined) throw error;
  } finally {
    stopLimit();
  }
  return status ?? 0;
}
