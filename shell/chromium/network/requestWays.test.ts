import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import path from 'node:path';
import { pipeline, Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { createGzip } from 'node:zlib';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { TestBrowser } from '../../../e2e/testBrowser';
import { Extension } from '../extension';
import { FetchDispatcher } from './fetch';
import { BrowserSession } from './session';
import { testCertificate } from './testCertificate';

interface Seen extends Pick<IncomingMessage, 'method' | 'url' | 'headers'> {
  body: string;
}

/** Node writes headers as Latin-1. */
const asBytes = (text: string) => Buffer.from(text).toString('latin1');
let seen: Seen[] = [];
const connections = new Set<Socket>();
let endedAnswers = 0;
const endless = function* () {
  for (;;) yield Buffer.alloc(1024);
};

const site = createServer(async (request, response) => {
  const { method, url, headers, socket } = request;
  const { pathname, searchParams } = new URL(url!, 'http://site');
  const isKept = connections.has(socket);
  connections.add(socket);
  if (pathname === '/closing' && isKept) {
    socket.destroy();
    return;
  }
  seen.push({ method, url, headers, body: await text(request) });
  if (pathname === '/unanswered') socket.destroy();
  if (pathname === '/endless') {
    pipeline(Readable.from(endless()), response, () => endedAnswers++);
    return;
  }
  if (pathname === '/packed') {
    response.setHeader('content-encoding', 'gzip');
    pipeline(Readable.from(endless()), createGzip(), response, () => endedAnswers++);
    return;
  }
  for (const line of searchParams.getAll('cookie')) response.appendHeader('set-cookie', asBytes(line));
  const [status, target] = searchParams.getAll('moved');
  if (target) response.writeHead(Number(status), { location: asBytes(target) });
  response.end('done');
});
const secureSite = createSecureServer(testCertificate, async (request, response) => {
  seen.push({ ...request, body: await text(request) });
  response.end('safe');
});

const portOf = (server: Server) => (server.address() as AddressInfo).port;
const log = { info() {}, warn() {}, error: console.error };
let browser: TestBrowser;
let session: BrowserSession;
/** To the host nobody answers at the second one; the browser is told that it is the first. */
let sites: Record<'host' | 'browser', string>;

beforeAll(async () => {
  for (const server of [site, secureSite]) await once(server.listen(0, '127.0.0.1'), 'listening');
  sites = {
    host: `http://host.localhost:${portOf(site)}`,
    // The system gives out no port as low as this, so no other test listens there.
    browser: 'http://browser.localhost:2',
  };
  browser = await TestBrowser.start({
    'host-resolver-rules': `MAP browser.localhost:* 127.0.0.1:${portOf(site)}`,
    'ignore-certificate-errors-spki-list': testCertificate.publicKeyHash,
  });
  const extension = new Extension(path.join(import.meta.dirname, '../../extension'));
  session = new BrowserSession({ extension, fetch: new FetchDispatcher(log) });
  await extension.start(browser.protocol);
});
beforeEach(() => {
  seen = [];
});
afterAll(async () => {
  await browser.close();
  for (const server of [site, secureSite]) {
    server.closeAllConnections();
    server.close();
  }
});

const ask = (url: string, more: object = {}) =>
  session.request({ url, method: 'GET', headers: {}, cookie: '', ...more });
const isFromBrowser = ({ headers }: Seen) => 'sec-fetch-mode' in headers;

/** What the same does by either way. The names of the two sites are taken out. */
async function byBothWays<Value>(act: (site: string) => Promise<Value>): Promise<Value[]> {
  const results: Value[] = [];
  for (const way of ['host', 'browser'] as const) {
    seen = [];
    const result = await act(sites[way]);
    expect(seen.map(isFromBrowser)).toEqual(seen.map(() => way === 'browser'));
    expect(seen).not.toEqual([]);
    results.push(JSON.parse(JSON.stringify(result).replaceAll(new URL(sites[way]).hostname, 'site')));
  }
  return results;
}

test.each([
  'a=1',
  'a=1; Path=/a; HttpOnly; SameSite=Strict',
  'a=1; Path=/other',
  'a=1; path=relative; samesite=lax',
  'a=1; Secure; SameSite=None',
  'a=1; SameSite=None',
  'a=b=c; Expires=Wed, 01-Jan-2121 00:00:00 GMT',
  'a=1; Max-Age=1000; Expires=Thu, 01 Jan 1970 00:00:00 GMT',
  'a=1; Max-Age=0',
  'a=1; Expires=some day',
  'a="x y" ; Unknown=1',
  'a=港',
  ' a = 1 ',
  'a=',
  '=nameless',
  'nameless',
  'a=1; Domain=SITE',
  'a=1; Domain=.SITE',
  'a=1; Domain=example.org',
  'a=1; Domain=localhost',
  '__Host-a=1; Secure; Path=/',
  '__Host-a=1; Path=/',
  'a=1; Secure; Partitioned',
])('the cookie "%s" is kept alike by host and browser', async line => {
  const [byHost, byBrowser] = await byBothWays(async site => {
    await session.clearCookies();
    const cookie = line.replace('SITE', new URL(site).hostname);
    const address = `${site}/a/b?cookie=${encodeURIComponent(cookie)}`;
    await ask(address);
    const cookies = await session.cookiesFor(address);
    return cookies.map(({ expires, ...rest }) => ({
      ...rest,
      expires: expires && Math.round(expires / 100),
    }));
  });
  expect(byHost).toEqual(byBrowser);
});

test.each([
  { method: 'POST', status: 302, arrives: 'GET' },
  { method: 'PUT', status: 301, arrives: 'PUT' },
  { method: 'PUT', status: 303, arrives: 'GET' },
  { method: 'HEAD', status: 303, arrives: 'HEAD' },
  { method: 'POST', status: 307, arrives: 'POST' },
  { method: 'DELETE', status: 308, arrives: 'DELETE' },
])('a $method that is moved with $status arrives as $arrives', async ({ method, status, arrives }) => {
  const body = method === 'HEAD' ? undefined : '{"名":1}';
  const headers = { 'content-type': 'text/x', authorization: 'me', origin: 'https://x.org', 'x-own': '1' };
  const [byHost, byBrowser] = await byBothWays(async site => {
    const query = new URLSearchParams([
      ['moved', String(status)],
      ['moved', '/to?名'],
      ['cookie', 'on=1'],
    ]);
    const { url } = await ask(`${site}/from?${query}`, { method, headers, body, cookie: 'own=1' });
    const { authorization, cookie, origin, 'content-type': type, 'x-own': own } = seen[1]!.headers;
    const arrived = { ...seen[1], headers: { authorization, cookie, origin, type, own } };
    return { answered: new URL(url).pathname, arrived };
  });
  expect(byHost).toEqual(byBrowser);
  const isSame = arrives === method;
  expect(byHost!.arrived).toMatchObject({ method: arrives, body: isSame && body ? body : '' });
  expect(byHost!.arrived.headers).toMatchObject({ authorization: 'me', cookie: 'own=1', own: '1' });
});

test.each(['POST', 'DELETE'])('the body of a %s hides no second request', async method => {
  const body = 'GET /hidden HTTP/1.1\r\nHost: x\r\n\r\n';
  const headers = { Host: 'evil.example', 'Content-Length': '0', 'Transfer-Encoding': 'x', Connection: 'x' };
  const arrived = await byBothWays(async site => {
    await ask(`${site}/open`, { method, body, headers });
    await ask(`${site}/next`);
    return seen.map(({ url, headers, body }) => [url, headers.host?.replace(/:.*/, ''), body]);
  });
  const sent = [
    ['/open', 'site', body],
    ['/next', 'site', ''],
  ];
  expect(arrived).toEqual([sent, sent]);
});

test('a kept connection that the server has just closed is not the end of a request', async () => {
  await ask(`${sites.host}/first`);
  await ask(`${sites.host}/closing`, { method: 'POST', body: 'x' });
  expect(seen.map(({ url, body }) => [url, body])).toEqual([
    ['/first', ''],
    ['/closing', 'x'],
  ]);
});

test.each([
  { over: 'a new connection', isOnce: false },
  { over: 'one that was just in use', isOnce: true },
])(
  'what must not arrive twice is not sent again when its answer gets lost over $over',
  async ({ isOnce }) => {
    await ask(`${sites.host}/first`, { isOnce });
    await expect(
      ask(`${sites.host}/unanswered`, { method: 'POST', body: 'x', isOnce: true }),
    ).rejects.toThrow();
    expect(seen.map(({ url }) => url)).toEqual(['/first', '/unanswered']);
  },
);

test('an answer of which only the head is wanted is not read to its end', async () => {
  const answers = await byBothWays(async site => {
    const { status, body } = await ask(`${site}/endless`, { method: 'POST', body: 'x', onlyHead: true });
    return { status, length: body.length };
  });
  expect(answers).toEqual([0, 1].map(() => ({ status: 200, length: 0 })));
  await expect.poll(() => endedAnswers).toBe(2);
});

test.each(['/endless', '/packed'])('of %s only as much comes as is wanted', async path => {
  endedAnswers = 0;
  const lengths = await byBothWays(
    async site => (await ask(site + path, { mostBytes: 100_000 })).body.length,
  );
  expect(lengths).toEqual([100_000, 100_000]);
  await expect.poll(() => endedAnswers).toBe(2);
});

test('a server whose certificate only the browser trusts gets the request from there, and once', async () => {
  const url = `https://secure.localhost:${portOf(secureSite as unknown as Server)}/`;
  const { body } = await ask(url, { method: 'POST', body: 'x' });
  expect(Buffer.from(body).toString()).toBe('safe');
  expect(seen.map(({ body }) => body)).toEqual(['x']);
});

test('nobody gets the cookies of an account that is being signed out', async () => {
  await session.clearCookies();
  const cookie = { name: 'token', value: 'old', path: '/', secure: false, httpOnly: false };
  for (let round = 0; round < 20; round += 1) {
    await session.setCookie({ ...cookie, domain: 'host.localhost' });
    expect(await session.cookiesFor(sites.host)).toHaveLength(1);
    const cleared = session.clearCookies();
    const reads = [session.cookiesFor(sites.host)];
    await cleared;
    reads.push(session.cookiesFor(sites.host));
    expect(await Promise.all(reads)).toEqual([[], []]);
  }
});

test('an anonymous request to this machine needs no browser', async () => {
  const extension = new Extension('never started');
  const early = new BrowserSession({ extension, fetch: new FetchDispatcher(log) });
  const { status } = await early.request({
    url: sites.host,
    method: 'GET',
    headers: {},
    cookie: '',
    isAnonymous: true,
  });
  expect(status).toBe(200);
  expect(seen).toMatchObject([{ headers: { accept: '*/*' } }]);
  expect(seen[0]!.headers).not.toHaveProperty('user-agent');
});
