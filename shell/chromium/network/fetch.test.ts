import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestBrowser } from '../../../e2e/testBrowser';
import type { SessionHook } from '../../types';
import { evaluate } from '../evaluate';
import { FetchDispatcher } from './fetch';

const seen: { url?: string; headers: Record<string, unknown> }[] = [];
const server = createServer((request, response) => {
  seen.push(request);
  response.setHeader('cache-control', 'no-store');
  response.setHeader('x-kept', ['one', 'two']);
  response.setHeader('set-cookie', ['a=1', 'b=2']);
  response.end(`network ${request.url}`);
});
let site: string;
let browser: TestBrowser;

beforeAll(async () => {
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  browser = await TestBrowser.start();
});

afterAll(async () => {
  await browser.close();
  server.close();
});

const log = { info() {}, warn() {}, error: console.error };

test('a page reads from the host at once, however much and in whatever script', async () => {
  const dispatcher = new FetchDispatcher(log);
  dispatcher.answerLocally('https://host.invalid/', async ({ url, postData }) => ({
    status: 200,
    headers: { 'access-control-allow-origin': '*' },
    body: `${new URL(url).pathname} ${postData}`,
  }));
  const page = await browser.openPage(site, session => dispatcher.attach(session));
  const answer = await evaluate<string>(
    page,
    `(() => {
      const request = new XMLHttpRequest();
      request.open('POST', 'https://host.invalid/sync', false);
      request.send('港'.repeat(400_000));
      return request.responseText;
    })()`,
  );
  expect(answer).toBe(`/sync ${'港'.repeat(400_000)}`);
});

test('hooks stack, come and go while pages live, and see only their addresses', async () => {
  const dispatcher = new FetchDispatcher(log);
  const page = await browser.openPage(site, session => dispatcher.attach(session));
  const get = (path: string) =>
    evaluate(
      page,
      `fetch('${path}').then(async answer => ({
        body: await answer.text(), cache: answer.headers.get('cache-control'), kept: answer.headers.get('x-kept') }))`,
    );
  const bodies: string[] = [];
  const fragments: string[] = [];
  const hook: SessionHook = {
    addresses: [`${site}/pictures/*?size=1`],
    requestHeaders: () => ({ 'x-first': 'one' }),
    async responseHeaders({ request, headers, body }) {
      fragments.push(request.fragment);
      bodies.push(Buffer.from(await body()).toString());
      return { ...headers, 'cache-control': 'max-age=1' };
    },
  };
  const stop = dispatcher.hook(hook);
  dispatcher.hook({
    addresses: ['http://127.0.0.1:*/pictures/*'],
    requestHeaders: ({ headers }) => ({ 'x-second': `after ${headers['x-first']}` }),
    responseHeaders: ({ headers }) => ({
      ...headers,
      'cache-control': `${headers['cache-control']}, private`,
    }),
    answer: async ({ url }) =>
      url.endsWith('kept') ? { status: 200, headers: {}, body: Buffer.from('from disk') } : undefined,
  });

  expect(await get('/pictures/1?size=1')).toEqual({
    body: 'network /pictures/1?size=1',
    cache: 'max-age=1, private',
    kept: 'one, two',
  });
  // The browser asks for the site's icon when it likes.
  const sent = seen.findLast(({ url }) => url?.startsWith('/pictures/'));
  expect(sent?.headers).toMatchObject({ 'x-first': 'one', 'x-second': 'after one' });
  expect(bodies).toEqual(['network /pictures/1?size=1']);
  expect(await get('/pictures/kept')).toMatchObject({ body: 'from disk' });
  expect(await get('/other')).toMatchObject({ cache: 'no-store' });
  await get('/pictures/1?size=1#mark');
  expect(fragments).toEqual(['', '#mark']);

  stop();
  expect(await get('/pictures/1?size=1')).toMatchObject({ cache: 'no-store, private' });
});
