import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestBrowser } from '../../../e2e/testBrowser';
import { Extension } from '../extension';
import { FetchDispatcher } from './fetch';
import { BrowserSession } from './session';

const log = { info() {}, warn() {}, error: console.error };
const login = `Basic ${Buffer.from('ann:secret').toString('base64')}`;
const seen: { url?: string; headers: IncomingMessage['headers']; body: string }[] = [];

const site = createServer(async (request, response) => {
  let body = '';
  for await (const part of request) body += part;
  seen.push({ url: request.url, headers: request.headers, body });
  const { pathname, searchParams } = new URL(request.url ?? '', 'http://site');
  if (pathname === '/never') return;
  response.setHeader('set-cookie', 'got=1; HttpOnly');
  if (pathname === '/moved') response.writeHead(302, { location: searchParams.get('to') ?? '' });
  response.end(Buffer.from([0, 255, 1]));
});

/** A proxy that wants a login, and answers for every host itself. */
const proxy = createServer((request, response) => {
  if (request.headers['proxy-authorization'] !== login)
    response.writeHead(407, { 'proxy-authenticate': 'Basic realm="door"' });
  response.end(`proxied ${request.url}`);
});

const portOf = (server: Server) => (server.address() as AddressInfo).port;
let browser: TestBrowser;
let session: BrowserSession;

beforeAll(async () => {
  for (const server of [site, proxy]) await new Promise<void>(go => server.listen(0, '127.0.0.1', go));
  browser = await TestBrowser.start();
  const extension = new Extension(path.join(import.meta.dirname, '../../extension'));
  session = new BrowserSession({ extension, fetch: new FetchDispatcher(log) });
  await extension.start(browser.protocol);
});

afterAll(async () => {
  await browser.close();
  for (const server of [site, proxy]) {
    server.closeAllConnections();
    server.close();
  }
});

const address = (host: string, rest: string) => `http://${host}:${portOf(site)}${rest}`;

test('a request carries its own headers and cookies, and reply cookies are stored', async () => {
  const url = address('one.localhost', '/a');
  await session.setCookie({
    name: 'stored',
    value: '1',
    domain: 'one.localhost',
    path: '/',
    secure: false,
    httpOnly: false,
  });
  const answer = await session.request({
    url,
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Origin: 'https://www.example.org',
      Referer: 'https://x.org/',
    },
    cookie: 'own=港',
    body: '{"名":1}',
  });
  expect(answer).toMatchObject({ url, status: 200, body: Buffer.from([0, 255, 1]) });
  const { headers, body } = seen.at(-1)!;
  expect(headers).toMatchObject({
    'content-type': 'application/json',
    origin: 'https://www.example.org',
    referer: 'https://x.org/',
  });
  expect(Buffer.from(headers.cookie ?? '', 'latin1').toString()).toBe('own=港');
  expect(headers).not.toHaveProperty('x-host-request');
  expect(body).toBe('{"名":1}');

  const names = async () => (await session.cookiesFor(url)).map(({ name }) => name).sort();
  expect(await names()).toEqual(['got', 'stored']);
  await session.clearCookies();
  expect(await names()).toEqual([]);
});

test('each redirect is judged and gets cookies of its own', async () => {
  const target = address('two.localhost', '/b');
  const request = {
    url: address('one.localhost', `/moved?to=${encodeURIComponent(target)}`),
    method: 'GET',
    headers: { authorization: 'secret' },
    cookie: 'secret=1',
  };
  const judged: string[] = [];
  await session.request({
    ...request,
    async redirect(url) {
      judged.push(url);
      return { cookie: 'other=2' };
    },
  });
  expect(judged).toEqual([target]);
  expect(seen.at(-1)).toMatchObject({ url: '/b', headers: { cookie: 'other=2' } });
  expect(seen.at(-1)?.headers).not.toHaveProperty('authorization');

  await expect(session.request({ ...request, redirect: async () => 'refuse' })).rejects.toThrow(
    'two.localhost',
  );
  expect(seen.at(-1)?.url).toContain('/moved');
});

test('a request that nobody answers can be aborted', async () => {
  const signal = AbortSignal.timeout(200);
  const waiting = session.request({
    url: address('localhost', '/never'),
    method: 'GET',
    headers: {},
    cookie: '',
    signal,
  });
  await expect(waiting).rejects.toBe(
    await new Promise(done => signal.addEventListener('abort', () => done(signal.reason))),
  );
});

test('a download is counted where redirects lead, with headers that scripts of pages cannot set', async () => {
  const told: unknown[] = [];
  const counted = {
    headers: { range: 'bytes=0-2', 'accept-encoding': 'identity', referer: 'https://x.org/' },
    cookie: 'own=1',
    onHead: (status: number) => told.push(status),
    onBytes: (count: number) => told.push(count),
  };
  await session.count({ ...counted, url: address('localhost', '/moved?to=/there') });
  expect(told).toEqual([200, 3]);
  expect(seen.at(-1)).toMatchObject({ url: '/there', headers: { ...counted.headers, cookie: 'own=1' } });
  await session.count({ ...counted, cookie: null, url: address('localhost', '/there') });
  expect(seen.at(-1)?.headers).not.toHaveProperty('cookie');

  const signal = AbortSignal.timeout(200);
  await expect(session.count({ ...counted, url: address('localhost', '/never'), signal })).rejects.toThrow();
  await expect(session.count({ ...counted, url: 'http://127.0.0.1:2/' })).rejects.toThrow(
    'net::ERR_CONNECTION_REFUSED',
  );
});

test('a proxy with a login comes and goes while the browser runs', async () => {
  const url = 'http://cloud.example/x';
  const get = async (cookie: string | null = '') => {
    const { status, body } = await session.request({ url, method: 'GET', headers: {}, cookie });
    return `${status} ${Buffer.from(body)}`;
  };
  const port = portOf(proxy);
  await session.setProxy({ kind: 'fixed', scheme: 'http', host: '127.0.0.1', port });
  expect(await session.resolveProxy(url)).toBe(`PROXY 127.0.0.1:${port}`);
  expect(await session.resolveProxy(address('localhost', '/'))).toBe('DIRECT');

  expect(await get()).toMatch('407');
  session.answerProxyLogin(() => ({ username: 'ann', password: 'wrong' }));
  expect(await get()).toMatch('407');
  session.answerProxyLogin(asked =>
    asked.host === '127.0.0.1' && asked.port === port ? { username: 'ann', password: 'secret' } : undefined,
  );
  for (const cookie of ['', null]) expect(await get(cookie)).toBe('200 proxied http://cloud.example/x');

  const { targetInfos } = await browser.protocol.browser.send<{ targetInfos: { url: string }[] }>(
    'Target.getTargets',
  );
  const worker = targetInfos.find(({ url }) => url.endsWith('/worker.js'))!;
  await browser.protocol.browser.send('Extensions.uninstall', { id: new URL(worker.url).host });
  await expect.poll(() => get().catch(String)).toBe('200 proxied http://cloud.example/x');

  await session.setProxy({ kind: 'direct' });
  await expect(get()).rejects.toThrow();
});
