import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { noProxy } from '../common/settings';
import { invoke } from './bridge';
import type { Client } from './client';
import { Machine } from './machine';

const { settings, network } = channels;
const login = { username: 'me', password: 'proxy-secret' };

/** Answers as the service, and as the proxy through which alone the service can be reached. */
const server = createServer((request, response) => {
  received.push(request);
  if (request.url?.includes('/silent')) return;
  if (request.url?.startsWith('/late/')) {
    response.setHeader('content-type', 'application/json');
    void late.then(() => response.end(JSON.stringify(request.url!.split('?')[0])));
    return;
  }
  const isProxied = request.url?.startsWith('http://');
  const expected = `Basic ${Buffer.from(`${login.username}:${login.password}`).toString('base64')}`;
  if (isProxied && request.headers['proxy-authorization'] !== expected) {
    response.writeHead(407, { 'proxy-authenticate': 'Basic realm="test"' }).end();
    return;
  }
  response.writeHead(200, { 'content-type': 'application/json' }).end('{"ret":0}');
});
let received: IncomingMessage[] = [];
let answerLate = () => {};
const late = new Promise<void>(resolve => {
  answerLate = resolve;
});
const uidKey = 'session-secret';

let machine: Machine;
let client: Client;
let page: Frame;
let port: number;
beforeAll(async () => {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  port = (server.address() as AddressInfo).port;
  machine = await Machine.start();
  machine.env.VD_CONFIG = JSON.stringify({
    webDomain: 'harbel.test',
    siteAddress: 'http://www.harbel.test',
    adsHost: '127.0.0.1',
  });
  client = await machine.startClient();
  // No provider leads to this domain.
  const result = { method: 'tolvo', uid: '700001', uidKey } as const;
  const login = await client.page('login');
  await login.evaluate(([channel, done]) => vdBridge.ipc.send(channel, done), [
    channels.auth.loginComplete,
    result,
  ] as const);
  page = await client.page('index');
});
beforeEach(() => {
  received = [];
});
afterAll(async () => {
  await machine?.stop();
  server.closeAllConnections();
  server.close();
});

const ask = (url: string, more: object = {}) => invoke(page, network.request, { url, ...more });

test('requests to the product carry the account, through a proxy that wants a login', async () => {
  const proxy = { ...noProxy, ...login, type: 'http', host: '127.0.0.1', port } as const;
  await invoke(page, settings.setProxy, proxy);
  await invoke(page, channels.session.setCookie, {
    url: 'http://www.harbel.test',
    name: 'hbctoken',
    value: '471108154711',
    domain: 'www.harbel.test',
    secure: false,
    sameSite: 'lax',
  });
  const secrets = { req_body: JSON.stringify({ pwd_md5: 'body-secret' }), token: 'body-secret' };
  const answer = await ask('http://www.harbel.test/webapp?g_tk=1', {
    method: 'POST',
    headers: { Cookie: 'own=1' },
    body: secrets,
  });
  expect(answer).toMatchObject({ status: 200, body: { ret: 0 } });

  // The page itself asks for other things meanwhile. The first try has no login for the proxy.
  const { url, headers } = received.findLast(request => request.url?.includes('/webapp?'))!;
  expect(url).toMatch(/^http:\/\/www\.harbel\.test\/webapp\?g_tk=471108154711&hbt_appid=hb[0-9a-f]{16}$/);
  expect(headers.cookie).toBe(`own=1; uid=700001; uid_key=${uidKey}; hbctoken=471108154711`);
  await expect.poll(() => client.program.output).toContain('"pwd_md5":"***"');
  expect(client.program.output).not.toMatch(new RegExp(`body-secret|471108154711|${uidKey}`));

  await invoke(page, settings.setProxy, noProxy);
  expect(await ask('http://www.harbel.test/direct')).toMatchObject({ status: 0 });
  expect(received.filter(({ url }) => url?.includes('/direct'))).toEqual([]);
});

test('other hosts learn nothing of the account, and hosts that are not listed hear nothing', async () => {
  expect(await ask(`http://127.0.0.1:${port}/ads`)).toMatchObject({ status: 200 });
  expect(received.map(request => request.headers.cookie || 'none')).toEqual(['none']);
  await expect(ask(`http://other.localhost:${port}/`)).rejects.toThrow('域不在白名单');
  expect(received).toHaveLength(1);
});

test('a server that never answers gives status 0 when the time is over', async () => {
  const began = performance.now();
  expect(await ask(`http://127.0.0.1:${port}/silent`, { timeoutMs: 500 })).toMatchObject({ status: 0 });
  expect(performance.now() - began).toBeGreaterThan(490);
});

test('what a page asked before it was loaded anew is no answer to the new one', async () => {
  /** Each page numbers its calls from 1. */
  const askLate = (name: string, times: number) =>
    page.evaluate(
      ([channel, url, times]) => {
        const asked = Array.from({ length: times }, () => vdBridge.ipc.invoke(channel, { url }));
        const answers = Promise.all(asked).then(all => [...new Set(all.map(({ body }) => body))]);
        Object.assign(window, { answers });
      },
      [network.request, `http://127.0.0.1:${port}/late/${name}`, times] as const,
    );
  await askLate('before', 3);
  await expect.poll(() => received.length).toBe(3);
  await page.evaluate(() => location.reload());
  await expect.poll(() => page.evaluate(() => 'vdBridge' in window && !('answers' in window))).toBe(true);
  await askLate('after', 200);
  answerLate();
  const answers = await page.evaluate(() => (window as unknown as { answers: Promise<string[]> }).answers);
  expect(answers).toEqual(['/late/after']);
});
