import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { moduleInBrowser } from './moduleInBrowser';
import type * as pageKit from './pageKit';

declare const kit: typeof pageKit;

let server: Server;
let address: string;
const reports: { url: string; body: string }[] = [];

/** Says what came. Reports are kept apart. */
beforeAll(async () => {
  server = createServer((request, response) => {
    const pieces: Buffer[] = [];
    request.on('data', piece => pieces.push(piece));
    request.on('end', () => {
      const body = Buffer.concat(pieces);
      if (request.url?.startsWith('/report')) reports.push({ url: request.url, body: body.toString() });
      if (request.url === '/late') return;
      const { method, url, headers } = request;
      const said = {
        method,
        url,
        type: headers['content-type'],
        own: headers['x-own'],
        body: body.toString('hex'),
      };
      response.setHeader('content-type', url === '/' ? 'text/html' : 'application/json');
      response.flushHeaders();
      const text = url === '/' ? '<!doctype html><title>Kit</title>' : JSON.stringify(said);
      setTimeout(() => response.end(text), Number(headers['x-wait'] ?? 0));
    });
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

/** What a page can find out about its own functions. Runs in the page. */
async function tryAll(): Promise<Record<string, unknown>> {
  const found: Record<string, unknown> = {};
  const note = async (name: string, work: () => unknown) => {
    try {
      found[name] = await work();
    } catch (error) {
      const { name: kind, message } = error as Error;
      found[name] = `${kind}: ${message}`;
    }
  };
  const json = async (answer: Promise<Response>) => (await answer).json();
  const bytes = new Uint8Array([0, 255, 128, 10]);
  await note('fetch by text', () => json(fetch('/a?b=1')));
  await note('fetch by URL', () => json(fetch(new URL('/a', location.href), { headers: { 'x-own': '1' } })));
  await note('fetch by request', () => json(fetch(new Request('/a', { method: 'POST', body: bytes }))));
  await note('fetch with a stream', async () => {
    const body = new Blob([bytes]).stream();
    return json(fetch('/a', { method: 'POST', body, duplex: 'half' } as RequestInit));
  });
  await note('fetch with headers that can be read once', () =>
    json(fetch('/a', { headers: new Map([['x-own', '3']]).entries() as unknown as HeadersInit })),
  );
  await note('fetch aborted', () => fetch('/late', { signal: AbortSignal.abort() }));
  await note('fetch refused', () => fetch('http://127.0.0.1:1/'));
  await note('fetch of nothing', () => (fetch as () => Promise<Response>)());
  await note('a body is read once', async () => {
    const answer = await fetch('/a');
    const before = answer.bodyUsed;
    await answer.text();
    return [before, answer.bodyUsed, answer.url.endsWith('/a')];
  });
  await note('a failure that nobody handles', async () => {
    const heard = new Promise(resolve => {
      addEventListener(
        'unhandledrejection',
        event => {
          event.preventDefault();
          resolve(String(event.reason));
        },
        { once: true },
      );
    });
    void fetch('http://127.0.0.1:1/');
    return heard;
  });

  const ask = (request: XMLHttpRequest, url: string, change: (request: XMLHttpRequest) => void = () => {}) =>
    new Promise(resolve => {
      const events: string[] = [];
      const hear = ({ type }: Event) => {
        events.push(type);
        if (type !== 'loadend') return;
        for (const name of names) request.removeEventListener(name, hear);
        const { status, response } = request;
        resolve([events, status, response instanceof Blob ? response.size : response]);
      };
      const names = ['load', 'error', 'abort', 'timeout', 'loadend'];
      for (const name of names) request.addEventListener(name, hear);
      request.open('POST', url);
      request.setRequestHeader('x-own', '2');
      change(request);
      request.send(bytes);
    });
  const request = new XMLHttpRequest();
  await note('XHR', () => ask(request, '/a'));
  await note('XHR again', () => ask(request, '/b'));
  await note('XHR as blob', () =>
    ask(new XMLHttpRequest(), '/a', each => {
      each.responseType = 'blob';
    }),
  );
  await note('XHR that takes too long', () =>
    ask(new XMLHttpRequest(), '/late', each => {
      each.timeout = 50;
    }),
  );
  await note('XHR refused', () => ask(new XMLHttpRequest(), 'http://127.0.0.1:1/'));
  for (const url of ['/a', 'http://127.0.0.1:1/']) {
    await note(`synchronous XHR ${url}`, () => {
      const request = new XMLHttpRequest();
      request.open('GET', url, false);
      request.send();
      return request.responseText;
    });
  }
  await note('XHR unopened', () => new XMLHttpRequest().send());
  await note('XHR to nowhere', () => new XMLHttpRequest().open('GET', 'http://['));

  await note('names', () =>
    [fetch, XMLHttpRequest.prototype.open, WebSocket.prototype.send, history.pushState, open].map(
      ({ name, length }) => `${name} ${length}`,
    ),
  );
  await note('WebSocket', () => {
    const socket = new WebSocket('ws://127.0.0.1:1');
    const { CONNECTING, OPEN, CLOSED } = WebSocket;
    return [
      CONNECTING,
      OPEN,
      CLOSED,
      socket instanceof WebSocket,
      socket.constructor === WebSocket,
      WebSocket.name,
    ];
  });
  await note('WebSocket sends too early', () => new WebSocket('ws://127.0.0.1:1').send('x'));
  await note('WebSocket without new', () => (WebSocket as unknown as () => void)());
  await note('pushState', () => {
    history.pushState({ a: 1 }, '', '#/x');
    return [history.state, location.hash];
  });
  await note('pushState of what cannot be kept', () => history.pushState(() => {}, ''));
  await note('an earlier onerror', () => {
    const heard: unknown[] = [];
    window.onerror = message => {
      heard.push(message);
      return true;
    };
    const unreadable = new Proxy(
      {},
      {
        getPrototypeOf() {
          throw new Error('of what was thrown');
        },
      },
    );
    setTimeout(() => {
      throw unreadable;
    });
    return new Promise(resolve => {
      setTimeout(() => setTimeout(() => resolve(heard)));
      setTimeout(() => {
        throw new Error('of the page');
      });
    });
  });
  return found;
}

const watchAll = () => {
  const fail = () => {
    throw new Error('of an observer');
  };
  kit.watchFetch({ started: fail, answered: fail, failed: fail });
  kit.watchXhr({ started: fail, moved: fail, ended: fail });
  kit.watchWebSockets({ opened: fail, refused: fail, failed: fail });
  kit.watchRoutes(fail);
  kit.watchOpenedWindows(fail);
};

const startKit = (address: string) => {
  const all = ['session', 'error', 'api', 'assetSpeed', 'pagePerformance', 'webVitals', 'spa', 'websocket'];
  new kit.KrellogRenderer({
    id: 'p',
    delay: 50,
    sample: 1,
    hostUrl: { url: `${address}/report`, whiteListUrl: `${address}/config` },
    plugin: {
      ...Object.fromEntries(all.map(name => [name, true])),
      api: { injectTraceHeader: 'b3', apiDetail: true },
    },
  });
};

async function inPage<Found>(work: (page: Page) => Promise<Found>): Promise<Found> {
  const { page, close } = await moduleInBrowser('kit', new URL('pageKit.ts', import.meta.url), address);
  try {
    return await work(page);
  } finally {
    await close();
  }
}

const findAll = (prepare?: (address: string) => void) =>
  inPage(async page => {
    if (prepare) await page.evaluate(prepare, address);
    const found = await page.evaluate(tryAll);
    if (prepare === startKit) await expect.poll(() => JSON.stringify(reports)).toContain('of the page');
    return found;
  });

test('a page can not tell whether it is watched', async () => {
  const expected = await findAll();
  expect(Object.keys(expected).length).toBeGreaterThan(20);
  expect(await findAll(startKit)).toEqual(expected);
  expect(await findAll(watchAll)).toEqual(expected);
});

/** The same reports to both kinds of collectors. */
const reportAll = (address: string) => {
  const common = {
    id: 'p',
    uid: '7',
    version: '1',
    delay: 50,
    pageUrl: 'here',
    ext1: 'x',
    extField: { build: 2 },
  };
  const plugin = Object.fromEntries(
    ['pv', 'aid', 'error', 'device', 'close', 'pagePerformance', 'webVitals', 'dau'].map(name => [
      name,
      false,
    ]),
  );
  for (const Client of [kit.OxwellWebClient, kit.KrellogRenderer]) {
    const client = new Client({
      ...common,
      appKey: 'k',
      plugin,
      hostUrl: `${address}/report/${Client === kit.OxwellWebClient ? 'oxwell' : 'krellog'}`,
    });
    client.info('text', { msg: 'record', level: 'error', own: 1 });
    client.whiteListInfo('for few');
    client.report({ msg: 'worse', level: 'error' });
    client.error(new Error('wrong'));
    client.reportEvent('bare');
    client.reportEvent({ name: 'event', own: 'o' });
    client.reportEvent({ own: 'nameless' });
    client.reportTime('took', 60_000);
    client.reportTime('too long', 60_001);
    client.info({ msg: { button: document.createElement('button') } });
  }
};

const told = (own: object, ownOfEvent: object, ofAll = {}) =>
  Object.entries({
    'normal info': [{ msg: 'text' }, { msg: 'record', ...own }, { msg: '{"button":"button"}' }],
    'normal error': [{ msg: 'worse' }],
    'normal custom_error': [{ msg: expect.stringContaining('Error.message: wrong'), errorMsg: 'wrong' }],
    'custom_event info': [
      { name: 'bare', msg: 'report_event' },
      { name: 'event', msg: '', ...ownOfEvent },
    ],
    'custom_time info': [{ name: 'took', duration: 60_000, msg: 'custom_time' }],
  }).map(([kind, messages]) => {
    const [type, level] = kind.split(' ');
    const marks = { timestamp: expect.any(Number), oxwellv2_goto: expect.stringMatching(/^[\da-f]{16}$/) };
    return {
      fields: { from: 'here', type, level, plugin: 'custom' },
      message: messages.map(message => ({ ...marks, ...ofAll, ...message })),
    };
  });

/** Its records are texts. */
function read(body: string) {
  const { d2, ...head } = JSON.parse(body) as { d2: { fields: string; message: string[] }[] };
  return {
    ...(head as { topic?: string; bean?: { uid: string } }),
    d2: d2.map(({ fields, message }) => ({
      fields: JSON.parse(fields),
      message: message.map(text => JSON.parse(text)),
    })),
  };
}

test('both kinds of collectors get the same reports, each in its own form', () =>
  inPage(async page => {
    await page.evaluate(reportAll, address);
    const sent = (name: string) => reports.find(({ url }) => url.startsWith(`/report/${name}`));
    await expect.poll(() => [sent('oxwell'), sent('krellog')]).not.toContain(undefined);
    const common = {
      bean: { version: '1', env: 'production', uid: '7', referer: '' },
      ext: '{"build":2}',
      scheme: 'v2',
    };
    expect(read(sent('oxwell')!.body)).toEqual({
      topic: 'p',
      ...common,
      d2: told({ own: 1 }, { own: 'o' }),
      v: '2.6.18',
    });
    expect(sent('krellog')!.url).toBe('/report/krellog?productId=p');
    expect(read(sent('krellog')!.body)).toEqual({
      ...{ productId: 'p', appKey: 'k', ...common, v: '1.1.2' },
      d2: told({ customKey: { own: 1 } }, { customKey: { own: 'o' } }, { ext1: 'x' }),
    });
  }));

const askTwice = async (address: string) => {
  const retCodeHandler = () => ({ code: '0', isErr: false });
  const api = { apiDetail: true, retCodeHandler, resBodyHandler: () => '' };
  new kit.KrellogRenderer({
    id: 'p',
    delay: 50,
    sample: 1,
    hostUrl: `${address}/report/api`,
    plugin: { api },
  });
  await (await fetch(new Request('/a', { method: 'POST', body: 'asked' }))).text();
  await (await fetch('/a', { headers: { 'x-wait': '300' } })).text();
};

test('requests are told with what they have sent, and each with its own times', () =>
  inPage(async page => {
    await page.evaluate(askTwice, address);
    const told = () =>
      reports
        .filter(({ url }) => url.startsWith('/report/api'))
        .flatMap(({ body }) => read(body).d2)
        .flatMap(({ fields, message }) => (fields.plugin === 'api' ? message : []));
    await expect.poll(told).toHaveLength(2);
    const [first, second] = told();
    expect(first.param).toBe('asked');
    expect(second.duration).toBeGreaterThan(250);
  }));

/** Sends a body to another address than the page wanted, and looks at what hooks and common fields become. */
const changeAndHook = async (address: string) => {
  const steps: string[] = [];
  const client = new kit.OxwellWebClient({
    ...{ id: 'p', uid: '7', delay: 50, maxLength: 0, hostUrl: `${address}/report/hooks` },
    plugin: { api: { urlRewrite: (asked: string) => asked.replace('/old', '/new') }, pv: false },
    onNewOxwell: ({ config }) => steps.push(`new ${config.id}`),
    onBeforeCollect: () => steps.push('collect'),
  });
  const isListed = kit.OxwellWebClient.instances.includes(client);
  const before = steps.splice(0);
  client.updateSnapshootInfo({ view: { a: 1 } });
  client.updateSnapshootInfo({ view: { b: 2 } });
  await client.setTempConfig({ id: 'other' }, () => client.info('at once'));
  client.info('later');
  client.setConfig({ uid: '8' });
  client.info('by the next');
  const answer = await fetch(new Request('/old', { method: 'POST', body: 'whole' }));
  const { url, body } = await answer.json();
  return { isListed, before, steps, url, body };
};

test('an address can be changed on the way, and hooks and common fields do what they are for', () =>
  inPage(async page => {
    const found = await page.evaluate(changeAndHook, address);
    expect(found).toMatchObject({ isListed: true, steps: ['collect', 'collect', 'collect'], url: '/new' });
    expect(Buffer.from(found.body, 'hex').toString()).toBe('whole');
    expect(found.before.at(-1)).toBe('new p');
    const told = () =>
      reports
        .filter(({ url }) => url === '/report/hooks')
        .map(({ body }) => read(body))
        .flatMap(({ topic, bean, d2 }) =>
          d2.flatMap(({ fields, message }) =>
            fields.plugin === 'custom' ? message.map(({ msg }) => [topic, bean?.uid, msg, fields.view]) : [],
          ),
        );
    const view = { a: 1, b: 2 };
    // Reports that are sent at the same time arrive in any order.
    await expect
      .poll(() => told().sort())
      .toEqual([
        ['other', '7', 'at once', view],
        ['p', '7', 'later', view],
        ['p', '8', 'by the next', view],
      ]);
  }));

/** Answers how many records were lost by the end of the turn. */
const leaveWithMuch = async (address: string) => {
  let lost = 0;
  const client = new kit.OxwellWebClient({
    ...{ id: 'p', hostUrl: `${address}/report` },
    onSendFail: records => {
      lost += records.length;
    },
  });
  client.sendNow = true;
  client.info('x'.repeat(100_000));
  await new Promise(resolve => setTimeout(resolve));
  return lost;
};

test('what the browser does not take over from a page that goes has failed at once', async () => {
  expect(await inPage(page => page.evaluate(leaveWithMuch, address))).toBe(1);
});
