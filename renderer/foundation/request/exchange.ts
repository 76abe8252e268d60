import { signalAfter } from '../../../common/limit';
import type { WebAnswer, WebRequest } from '../../../common/networkRecords';

/** Sends a request from the page itself, for runtimes without a host. */
export async function exchangeInPage(
  { url, method, headers, body, timeoutMs = 15_000 }: WebRequest,
  signal?: AbortSignal,
): Promise<WebAnswer> {
  const timeout = signalAfter(timeoutMs);
  const response = await fetch(url, {
    method,
    headers,
    body: body === undefined ? undefined : JSON.stringify(body),
    signal: signal ? AbortSignal.any([timeout, signal]) : timeout,
  });
  const text = response.ok ? await response.text() : '';
  return {
    status: response.status,
    headers: Object.fromEntries(response.headers),
    body: text ? JSON.parse(text) : undefined,
  };
}
