import { once } from 'node:events';
import { createServer } from 'node:http';
import { type AddressInfo, createServer as createPlainServer, type Server, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { type HeldStream, HttpGets } from './HttpGets';

const stops: (() => void)[] = [];
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
});

/** Answers how one request after the other goes, with the sizes of the pieces that came. */
async function getterFor(server: Server, scheme = 'http') {
  const gets = new HttpGets({ perHost: 12, total: 48, connectMs: 1000 });
  stops.push(() => {
    gets.destroy();
    server.close();
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `${scheme}://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  return () =>
    new Promise<number[]>((resolve, reject) => {
      const sizes: number[] = [];
      let body: HeldStream;
      gets.get(
        { url, headers: {} },
        {
          onResponse(_status, _length, _headers, stream) {
            body = stream;
          },
          onData(bytes) {
            sizes.push(bytes.length);
            body.pause();
            setImmediate(() => body.resume());
          },
          onEnd: () => resolve(sizes),
          onError: text => reject(new Error(text)),
          onFallback: reason => reject(new Error(reason)),
        },
      );
    });
}

test('a body that comes slower than it is taken brings no empty pieces', async () => {
  const server = createServer(async (_request, response) => {
    response.writeHead(200, { 'Content-Length': 3000 });
    for (let part = 0; part < 3; part++) {
      response.write(Buffer.alloc(1000));
      await wait(20);
    }
    response.end();
  });
  const get = await getterFor(server);
  const sizes = await get();
  expect(sizes.reduce((sum, size) => sum + size)).toBe(3000);
  expect(sizes).not.toContain(0);
});

test('kept connections that are all dead cost no request', async () => {
  const used = new WeakSet<Socket>();
  const server = createServer(async (request, response) => {
    if (used.has(request.socket)) return void request.socket.destroy();
    used.add(request.socket);
    await wait(20);
    response.end('whole');
  });
  const get = await getterFor(server);
  for (const count of [8, 1, 3]) {
    const answers = await Promise.all(Array.from({ length: count }, get));
    expect(answers).toEqual(answers.map(() => [5]));
  }
});

test('a connection that does not come about is given up', async () => {
  const get = await getterFor(createPlainServer(), 'https');
  await expect(get()).rejects.toThrow('Timeout');
});
