import { once } from 'node:events';
import { createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PortTakenError, type RunningCloud, startCloud } from './server';
import { pictureRoutes } from './web/pictures';
import { siteRoutes } from './web/sites';

const lines: string[] = [];
let cloud: RunningCloud;
beforeAll(async () => {
  cloud = await startCloud([...siteRoutes, ...pictureRoutes], 0, line => lines.push(line));
});
afterAll(() => cloud.stop());

async function ask(host: string, path: string) {
  const [response] = await once(get({ port: cloud.port, path, headers: { host } }), 'response');
  return { status: response.statusCode, headers: response.headers, body: await text(response) };
}

for (const { host, path, status, holds = '' } of [
  { host: 'www.harbel.localhost:8640', path: '/', status: 200, holds: '<title>Harbel</title>' },
  { host: '127.0.0.1:8640', path: '/?token=secret', status: 200, holds: '<title>Harbel</title>' },
  { host: 'support.harbel.localhost', path: '/', status: 200, holds: '<title>' },
  { host: 'thumb.harbel.localhost', path: '/thumb.png', status: 200, holds: 'PNG' },
  { host: 'thumb.harbel.localhost', path: '/', status: 404 },
  { host: 'www.harbel.localhost', path: '/thumb.png', status: 404 },
])
  test(`${host}${path} answers ${status}`, async () => {
    const answer = await ask(host, path);
    expect(answer.status).toBe(status);
    expect(answer.body).toContain(holds);
    expect(lines.pop()).toMatch(new RegExp(`^GET [a-z.]+/[a-z.]* ${status}$`));
  });

test('a second cloud uses the first, and neither takes the port of another program', async () => {
  const second = await startCloud([], cloud.port, () => {});
  second.stop();
  expect((await ask('127.0.0.1', '/')).status).toBe(200);

  const stranger = createServer((_, response) => response.end('hello')).listen(0, '127.0.0.1');
  await once(stranger, 'listening');
  const { port } = stranger.address() as AddressInfo;
  await expect(startCloud([], port, () => {})).rejects.toThrow(PortTakenError);
  stranger.close();
});
