import { giveUpAfter } from '../../common/limit';
import type { ShellSession } from '../../shell/types';

const limitMs = 8000;

/** Asks an address just as the client's own requests do, and answers the status as soon as it is known. */
export async function fetchViaSession(
  session: Pick<ShellSession, 'count' | 'cookiesFor'>,
  url: string,
): Promise<number> {
  const cookies = session
    .cookiesFor(url)
    .then(list => list.map(({ name, value }) => `${name}=${value}`).join('; '));
  const end = new AbortController();
  const stopLimit = giveUpAfter(limitMs, () => end.abort(new Error('请求超时')));
  let status: number | undefined;
  const onHead = (answered: number) => {
    status = answered;
    end.abort();
  };
  try {
    await session.count({ url, headers: {}, cookie: cookies, signal: end.signal, onHead });
  } catch (error) {
    if (status === undefined) throw error;
  } finally {
    stopLimit();
  }
  return status ?? 0;
}
