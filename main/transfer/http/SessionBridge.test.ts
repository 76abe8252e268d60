/*
 * Runs the bridge against HTTP servers on the loopback interface and checks which bytes and which
 * result the engine gets for its orders. A test starts a server with the answer it wants, builds a
 * bridge around one download whose link points there, and orders ranges. The engine's callbacks
 * collect pieces and results by request id, and the tests compare them with the same slice of one
 * random buffer. Servers and bridges put their clean-up on a common list, which is emptied after
 * each test.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { Monitor } from '../../monitor/Monitor';
import type { DownloadRecord } from '../download/DownloadRecord';
import { ProxyClient } from './ProxyClient';
import { SessionBridge } from './SessionBridge';

const MiB = 1024 ** 2;
/**
 * Random bytes make a shifted or repeated slice differ from the right one, so comparing contents
 * also proves positions. 9 MiB leaves room for a range of 8 MiB that starts at byte 1.
 */
const content = randomBytes(9 * MiB);

const stops: (() => void)[] = [];
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
});

async function serve(answer: RequestListener): Promise<number> {
  const server: Server = createServer(answer).listen(0, '127.0.0.1');
  stops.push(() => {
    server.close();
    server.closeAllConnections();
  });
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

const rangeOf = ({ headers: { range = '' } }: IncomingMessage) => {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  // Both ends are inclusive, as in the header. `last` is still text here, so '0' counts as given:
  // bytes=0-0 yields one byte, while bytes=5- runs to the end of the content.
  return { start: Number(first ?? 0), end: last ? Number(last) : content.length - 1 };
};

/** As a server should answer. */
const answerRange: RequestListener = (request, response) => {
  const { start, end } = rangeOf(request);
  response.writeHead(206, {
    'Content-Range': `bytes ${start}-${end}/${content.length}`,
    'Content-Length': end - start + 1,
  });
  response.end(content.subarray(start, end + 1));
};

/** A bridge for one download, with an engine that keeps what it gets. */
function bridgeFor(downloadUrl: string, write: (bytes: Uint8Array) => void | Promise<void> = () => {}) {
  const bodies = new Map<number, Uint8Array[]>();
  const results = new Map<number, { code: number; message: string }>();
  const record = {
    createParams: { downloadInfo: { downloadUrl, fileSize: content.length } },
    httpDiagnostics: { attempt: 1, settledGets: 0, anomalousGets: 0, samples: [] },
  } as unknown as DownloadRecord;
  const bridge = new SessionBridge({
    engine: {
      sessionDataCb(id, bytes) {
        // A piece is kept before the promise of `write` settles, so the count shows what has been
        // handed over even while the disk is busy.
        bodies.set(id, [...(bodies.get(id) ?? []), bytes]);
        return write(bytes);
      },
      sessionProgressCb() {},
      sessionResultCb: (id, code, message) => results.set(id, { code, message }),
      sessionSetReadPause() {},
      setProxy() {},
    },
    proxyClient: new ProxyClient({ version: '1.0.0', systemProxy: async () => 'DIRECT' }),
    monitor: new Monitor(),
    downloadsAt: () => [record],
    feedSpeed() {},
  });
  stops.push(() => bridge.destroy());
  let lastId = 0;
  const order = (range?: string, url = downloadUrl): number => {
    const requestId = ++lastId;
    bridge.onGet({ requestId, url, header: range ? { Range: `bytes=${range}` } : {}, timeoutSecs: 0 });
    return requestId;
  };
  const received = (id: number) => Buffer.concat(bodies.get(id) ?? []);
  return {
    bridge,
    record,
    order,
    received,
    results,
    async get(range?: string, url?: string) {
      const id = order(range, url);
      await expect.poll(() => results.get(id), { interval: 5 }).toBeDefined();
      return { ...results.get(id)!, body: received(id) };
    },
  };
}

interface Case {
  server: string;
  answer: RequestListener;
  range?: string;
  code: number;
  message: string;
}

const head = (start: number, end: number, size = content.length) => `bytes ${start}-${end}/${size}`;

// The order is for 100-199 throughout. The first four servers are wrong by their head already; the
// last three send a fitting head and go wrong in the body, so there some right bytes may reach the
// engine before the failure.
test.for<Case>([
  {
    server: 'does not know the file any more',
    answer: (_, to) => void to.writeHead(404).end('gone'),
    code: 404,
    message: 'HTTP 404',
  },
  {
    server: 'sends the whole file',
    answer: (_, to) => void to.end(content),
    code: -1,
    message: 'range_ignored',
  },
  {
    server: 'is one byte off',
    answer: (_, to) =>
      void to.writeHead(206, { 'Content-Range': head(101, 200) }).end(content.subarray(101, 201)),
    code: -1,
    message: 'range_mismatch',
  },
  {
    server: 'has another file by now',
    answer: (_, to) =>
      void to.writeHead(206, { 'Content-Range': head(100, 199, 5000) }).end(content.subarray(100, 200)),
    code: -1,
    message: 'file_size_mismatch',
  },
  {
    server: 'sends more than it has said',
    answer: (_, to) =>
      void to.writeHead(206, { 'Content-Range': head(100, 199) }).end(content.subarray(100, 201)),
    code: -1,
    message: 'long_body',
  },
  {
    server: 'sends less than it has said',
    answer: (_, to) =>
      void to.writeHead(206, { 'Content-Range': head(100, 199) }).end(content.subarray(100, 150)),
    code: -1,
    message: 'short_body',
  },
  {
    server: 'breaks off',
    answer(_, to) {
      to.writeHead(206, { 'Content-Range': head(100, 199), 'Content-Length': 100 });
      // Breaking off waits for the callback of the write, so that the 50 bytes are out first;
      // otherwise they could be lost with the connection.
      to.write(content.subarray(100, 150), () => to.destroy());
    },
    code: -1,
    message: 'connection closed before response end',
  },
])('the engine gets no wrong byte from a server that $server', async ({ answer, code, message }) => {
  const { get, record } = bridgeFor(`http://127.0.0.1:${await serve(answer)}/file`);
  const result = await get('100-199');
  expect(result).toMatchObject({ code, message });
  // The body may be cut short or empty, but what has come must match the file from byte 100 on.
  // The text 'gone' of the 404 would fail here.
  expect(result.body.equals(content.subarray(100, 100 + result.body.length))).toBe(true);
  expect(record.httpDiagnostics).toMatchObject({ settledGets: 1, anomalousGets: 1 });
});

// The second range ends inclusively, so 1 to 8388608 is exactly 8 MiB. It doesn't start at 0, so a
// lost offset would show.
test.for([
  { bytes: 'a few bytes', range: '5-9' },
  { bytes: 'what threads receive', range: `1-${8 * MiB}` },
  { bytes: 'everything', range: undefined },
])('$bytes arrive as they were sent', async ({ range }) => {
  const { get } = bridgeFor(`http://files.localhost:${await serve(answerRange)}/file`);
  const { code, body } = await get(range);
  const [start, end] = range?.split('-').map(Number) ?? [0, content.length - 1];
  expect(code).toBe(0);
  expect(body.equals(content.subarray(start, end! + 1))).toBe(true);
});

test('an answer that only the other way can give comes by that way', async () => {
  const port = await serve((request, response) => {
    // '/file' yields nothing but a redirect and the bytes lie at '/moved', so a right body proves
    // that the redirect was followed.
    if (request.url === '/file') response.writeHead(307, { Location: '/moved' }).end();
    else answerRange(request, response);
  });
  const { get, record } = bridgeFor(`http://127.0.0.1:${port}/file`);
  const { code, body } = await get('100-199');
  expect(code).toBe(0);
  expect(body.equals(content.subarray(100, 200))).toBe(true);
  expect(record.httpDiagnostics?.lastGet).toMatchObject({ route: 'pagehost', fellBackToPageHost: true });
});

test('a server that is addressed by its IP is still asked by its name', async () => {
  const hosts: (string | undefined)[] = [];
  const port = await serve((request, response) => {
    hosts.push(request.headers.host);
    answerRange(request, response);
  });
  // The top-level name 'example' is reserved and leads to no server, so the order can succeed only
  // if the connection goes to the IP of the engine's address, while the Host header carries the
  // name from the download's link.
  const { get, record } = bridgeFor(`http://files.example:${port}/file`);
  expect(await get('0-9', `http://127.0.0.1:${port}/file`)).toMatchObject({ code: 0 });
  expect(hosts).toEqual([`files.example:${port}`]);
  expect(record.lastDownloadIp).toBe('127.0.0.1');
});

test.for([{ size: 2 * MiB }, { size: 8 * MiB }])(
  'of $size bytes no more come while the disk is busy, and none after the end of the request',
  async ({ size }) => {
    // Each write returns this same promise, so both requests stay blocked until `isWritten` is
    // called, and later writes pass at once.
    let isWritten = () => {};
    const disk = new Promise<void>(resolve => {
      isWritten = resolve;
    });
    const { bridge, order, received, results } = bridgeFor(
      `http://127.0.0.1:${await serve(answerRange)}/file`,
      () => disk,
    );
    const [kept, closed] = [order(`0-${size - 1}`), order(`0-${size - 1}`)];
    const hasBegun = () => received(kept).length > 0 && received(closed).length > 0;
    await expect.poll(hasBegun).toBe(true);
    const before = received(kept).length;
    await wait(150);
    expect(received(kept).length).toBe(before);
    // Closed before the disk is free: what was waiting for this request must be dropped when the
    // writes go on, while the other request completes.
    bridge.onClose(closed);
    isWritten();
    await expect.poll(() => results.get(kept)).toEqual({ code: 0, message: '' });
    expect(received(kept).equals(content.subarray(0, size))).toBe(true);
    expect(received(closed).length).toBeLessThan(size);
    expect(results.has(closed)).toBe(false);
  },
);

test('a speed limit holds for all requests together, and a new one at once', async () => {
  const { bridge, order, received, results } = bridgeFor(`http://127.0.0.1:${await serve(answerRange)}/file`);
  // All would take longer than anybody waits here.
  const rate = 50_000;
  bridge.setSpeedLimit(rate);
  const begun = performance.now();
  const ids = [order(`0-${5 * MiB - 1}`), order('0-999999')];
  const sum = () => ids.reduce((total, id) => total + received(id).length, 0);
  await expect.poll(sum).toBeGreaterThan(rate);
  // Bytes divided by the rate give the time they should have taken; 0.3 s of slack allows 15,000
  // bytes ahead of that. Both requests are summed, so a limit that held for each one alone would
  // let through about twice as much and fail.
  expect(sum() / rate).toBeLessThan((performance.now() - begun) / 1000 + 0.3);
  bridge.setSpeedLimit(0);
  await expect.poll(() => results.size).toBe(2);
  expect(received(ids[0]!).equals(content.subarray(0, 5 * MiB))).toBe(true);
});
