import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { testCertificate } from '../../shell/chromium/network/testCertificate';
import { UploadConnections } from './UploadConnections';

const folder = mkdtempSync(path.join(tmpdir(), 'connections-'));
// As if somebody had added it to the system.
process.env.SSL_CERT_FILE = path.join(folder, 'added.pem');
writeFileSync(process.env.SSL_CERT_FILE, testCertificate.cert);
const servers: Server[] = [];
afterAll(() => {
  for (const server of servers) server.close().closeAllConnections();
  rmSync(folder, { recursive: true });
});

async function listen(server: Server): Promise<number> {
  servers.push(server.listen(0, '127.0.0.1'));
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

test('a server elsewhere is reached over the proxy with its login, in secrecy', async () => {
  const port = await listen(createSecureServer(testCertificate, (_, response) => response.end('hello')));
  const seen: string[] = [];
  const proxy = createServer().on('connect', ({ url, headers }, client) => {
    seen.push(`${url} ${Buffer.from(headers['proxy-authorization']!.slice(6), 'base64')}`);
    const server = connect(port, '127.0.0.1', () => client.write('HTTP/1.1 200 OK\r\n\r\n'));
    client.pipe(server).pipe(client);
  });
  const connections = new UploadConnections({ rejectUnauthorized: true });
  connections.setProxy('127.0.0.1', await listen(proxy), 'me', 'se@cret');
  const send = (host: string) =>
    connections.send({
      host,
      port: 443,
      method: 'POST',
      path: '/',
      headers: {},
      body: Buffer.alloc(0),
      signal: new AbortController().signal,
    });
  expect(await send('secure.example')).toBe('hello');
  await expect(send('other.example')).rejects.toThrow(/certificate/);
  expect(seen).toEqual(['secure.example:443 me:se@cret', 'other.example:443 me:se@cret']);
  connections.end();
});
