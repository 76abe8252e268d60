import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { exchangeInPage } from './exchange';

test('a page without a host sends its requests itself', async () => {
  const server = createServer((request, response) => {
    response.setHeader('X-Trace-Id', 'abc');
    if (request.url === '/gone') response.writeHead(404).end('<html>');
    else if (request.url === '/echo') request.pipe(response);
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  const echoed = await exchangeInPage({ url: `${base}/echo`, method: 'POST', body: { a: 1 } });
  expect(echoed).toMatchObject({ status: 200, headers: { 'x-trace-id': 'abc' }, body: { a: 1 } });
  expect(await exchangeInPage({ url: `${base}/gone` })).toMatchObject({ status: 404, body: undefined });
  await expect(exchangeInPage({ url: `${base}/silent`, timeoutMs: 50 })).rejects.toThrow(/No answer/);
  await expect(exchangeInPage({ url: `${base}/silent` }, AbortSignal.timeout(50))).rejects.toThrow();
});
