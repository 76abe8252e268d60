import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type RequestListener, request, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, afterEach, expect, test } from 'vitest';
import { testCertificate } from '../../../shell/chromium/network/testCertificate';
import { ProxyClient } from './ProxyClient';

const folder = mkdtempSync(path.join(tmpdir(), 'proxy-'));
// As if somebody had added it to the system.
process.env.SSL_CERT_FILE = path.join(folder, 'added.pem');
writeFileSync(process.env.SSL_CERT_FILE, testCertificate.cert);
const servers: Server[] = [];
const seen: string[] = [];

afterEach(() => seen.splice(0));
afterAll(() => {
  for (const server of servers) server.close().closeAllConnections();
  rmSync(folder, { recursive: true });
});

async function listen(server: Server): Promise<number> {
  servers.push(server.listen(0, '127.0.0.1'));
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

const answer: RequestListener = ({ url, headers }, response) => {
  if (url === '/moved') response.writeHead(302, { Location: '/here' }).end();
  else if (url === '/elsewhere')
    response.writeHead(302, { Location: `http://other.localhost:${plain}/here` }).end();
  else response.end(`${url} ${headers.cookie ?? ''}`);
};
const plain = await listen(createServer(answer));
const secure = await listen(createSecureServer(testCertificate, answer));

const login = `Basic ${Buffer.from('me:se@cret').toString('base64')}`;
const isWelcome = ({ headers }: IncomingMessage) => headers['proxy-authorization'] === login;

/** Finds every name on this machine. */
const proxy = createServer((asked, response) => {
  seen.push(`${asked.method} ${asked.url}`);
  if (!isWelcome(asked)) return void response.writeHead(407).end();
  const { port, pathname } = new URL(asked.url!);
  request({ port, path: pathname, headers: asked.headers }, answer => answer.pipe(response)).end();
}).on('connect', (asked, client) => {
  seen.push(`${asked.method} ${asked.url}`);
  if (!isWelcome(asked)) return client.end('HTTP/1.1 407 Login\r\n\r\n');
  const server = connect(Number(asked.url!.split(':')[1]), '127.0.0.1', () => {
    client.write('HTTP/1.1 200 OK\r\n\r\n');
    client.pipe(server).pipe(client);
  });
  server.on('error', () => client.destroy());
  client.on('error', () => server.destroy());
});
const proxyPort = await listen(proxy);

const newClient = (systemProxy = async () => 'DIRECT', domains?: string[]) =>
  new ProxyClient({ version: '1.0.0', domains, systemProxy });

async function get(client: ProxyClient, url: string) {
  const { signal } = new AbortController();
  const { status, body } = await client.request({ method: 'GET', url, headers: { Cookie: 'a=1' }, signal });
  return { status, text: await text(body) };
}

test.for([
  { url: `http://secure.example:${plain}/file`, asked: `GET http://secure.example:${plain}/file` },
  { url: `https://secure.example:${secure}/file`, asked: `CONNECT secure.example:${secure}` },
])('$url goes through the proxy, with its login', async ({ url, asked }) => {
  const client = newClient();
  const place = { host: '127.0.0.1', port: proxyPort };
  client.setProxy({ ...place, username: 'me', password: 'se@cret' });
  for (const connection of ['new', 'kept'])
    expect(await get(client, url), connection).toEqual({ status: 200, text: '/file a=1' });
  client.setProxy({ ...place, username: '', password: '' });
  expect(await get(client, url)).toMatchObject({ status: 407 });
  expect([...new Set(seen)]).toEqual([asked]);
});

test('this machine is reached without the proxy, and what was added to the system is trusted', async () => {
  const client = newClient(async () => `PROXY 127.0.0.1:${proxyPort}`);
  expect(await get(client, `https://secure.localhost:${secure}/file`)).toMatchObject({ status: 200 });
  expect(seen).toEqual([]);
  expect(await get(client, `http://secure.example:${plain}/file`)).toMatchObject({ status: 407 });
});

test('redirects are followed, and cookies stay with their server, or with the service', async () => {
  const client = newClient();
  expect(await get(client, `http://a.localhost:${plain}/moved`)).toMatchObject({ text: '/here a=1' });
  expect(await get(client, `http://a.localhost:${plain}/elsewhere`)).toMatchObject({ text: '/here ' });
  const own = newClient(undefined, ['localhost']);
  expect(await get(own, `http://a.localhost:${plain}/elsewhere`)).toMatchObject({ text: '/here a=1' });
});
