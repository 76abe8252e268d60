import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { InstanceLock } from './chromium/instanceLock';
import { createShell } from './createShell';
import type { Signal } from './signal';
import type { ShellPage } from './types';

const folder = mkdtempSync(path.join(tmpdir(), 'harbel-shell-'));
const pagesFolder = path.join(folder, 'pages');
mkdirSync(pagesFolder);

function write(name: string, html: string): string {
  const file = path.join(folder, name);
  writeFileSync(file, `<!doctype html><meta charset="utf-8"><body>${html}</body>`);
  return pathToFileURL(file).href;
}

// The bridge of these pages is the bare transport.
writeFileSync(path.join(folder, 'bridge.js'), 'globalThis.host = transport;');
const ownPage = write('pages/own.html', 'own');
const otherFile = write('other.html', 'a file of the user');

const warnings: string[] = [];
const shell = createShell({
  name: 'Test',
  version: '1.0.0',
  userData: path.join(folder, 'data'),
  pagesFolder,
  pageScript: path.join(folder, 'bridge.js'),
  shellPages: path.resolve('dist/shell'),
  startCommand: [],
  headless: true,
  language: () => 'zh-CN',
  theme: () => 'light',
  log: { info() {}, warn: (...values) => warnings.push(values.join(' ')), error: console.error },
});

const kept = new Map<unknown, unknown>();
/** Can be parsed, but not made into a text again. */
const tooDeep = JSON.parse('['.repeat(20_000) + ']'.repeat(20_000));
const saved: unknown[] = [];
shell.app.serveCalls({
  async request(_page, channel, args) {
    if (channel === 'fail')
      throw Object.assign(new Error('As asked'), { code: 'asked', values: { by: 'a page' } });
    if (channel === 'deep') return tooDeep;
    return { channel, args };
  },
  send(_page, channel, [key, value]) {
    if (channel === 'set') kept.set(key, value);
    if (channel === 'saved') saved.push(key);
  },
  sync(_page, channel, [key]) {
    if (channel === 'deep') return tooDeep;
    return channel === 'echo' ? key : (kept.get(key) ?? null);
  },
});
const started = shell.app.takeSingleInstanceLock();

afterAll(async () => {
  const ended = new Promise<unknown>(resolve => {
    vi.spyOn(process, 'exit').mockImplementation(code => resolve(code) as never);
  });
  shell.app.quit();
  expect(await ended).toBe(0);
  rmSync(folder, { recursive: true, force: true });
});

const next = <Args extends unknown[]>(signal: Signal<Args>) =>
  new Promise<Args>(resolve => signal.once((...args) => resolve(args)));

const size = { width: 800, height: 600, title: 'Test', background: '#ffffff' };
const ownView = { content: 'own', place: 'top' } as const;

async function show(page: ShellPage, url: string): Promise<ShellPage> {
  const loaded = next(page.loaded);
  page.load(url);
  await loaded;
  return page;
}

async function openOwnPage(): Promise<ShellPage> {
  await started;
  return show(shell.windows.create({ ...size, content: 'own' }).page!, ownPage);
}

test('a page that sets a value and reads it at once never gets an old one', async () => {
  const page = await openOwnPage();
  const old = await page.evaluate<number>(
    `(() => {
      let old = 0;
      for (let value = 1; value <= 300; value++) {
        host.send('set', ['key', value]);
        if (host.sync('get', ['key']) !== value) old++;
      }
      return old;
    })()`,
    60_000,
  );
  expect(old).toBe(0);
});

test('large messages arrive whole and in their order, and a question may be large, too', async () => {
  const page = await openOwnPage();
  const heard = `(async () => {
    const large = Array.from({ length: 300_000 }, (_, index) => index + '票😀"').join();
    const isEqual = value => value === large;
    host.send('set', ['key', large]);
    host.send('set', ['key', 'later']);
    const atOnce = host.sync('get', ['key']);
    const answer = host.request('echo', [{ name: 'large', large }]);
    host.send('set', ['key', 'last']);
    const [echoed] = (await answer).args;
    return [atOnce, echoed.name === 'large' && isEqual(echoed.large), host.sync('get', ['key']), isEqual(host.sync('echo', [large]))];
  })()`;
  expect(await page.evaluate(heard, 60_000)).toEqual(['later', true, 'last', true]);
});

test('requests are answered or fail, and pushes arrive', async () => {
  const page = await openOwnPage();
  expect(await page.evaluate(`host.request('echo', ['__proto__ "\\u2028', undefined])`)).toEqual({
    channel: 'echo',
    args: ['__proto__ "\u2028'],
  });
  const failure = `host.request('fail', []).catch(({ message, code, values }) => ({ message, code, values }))`;
  expect(await page.evaluate(failure)).toEqual({
    message: 'As asked',
    code: 'asked',
    values: { by: 'a page' },
  });
  // The message of such a failure is the runtime's own.
  expect(await page.evaluate(`host.request('deep', []).catch(error => error instanceof Error)`)).toBe(true);
  expect(await page.evaluate(`(() => { try { host.sync('deep', []); } catch { return 'failed'; } })()`)).toBe(
    'failed',
  );
  await page.evaluate(`host.onPush('news', (...args) => { globalThis.heard = args }); 0`);
  page.push('news', 1, { a: [2] });
  expect(await page.evaluate('heard')).toEqual([1, { a: [2] }]);
});

test('whatever waits for a message goes on before the next is heard, however many come at once', async () => {
  const page = await openOwnPage();
  await page.evaluate(`(() => {
    globalThis.heard = [];
    host.onPush('news', async number => {
      heard.push(number);
      for (let step = 0; step < 5; step++) await null;
      heard.push('after ' + number);
    });
    host.onPush('news', () => { throw new Error('Nobody else may miss anything'); });
  })()`);
  const numbers = Array.from({ length: 500 }, (_, number) => number);
  for (const number of numbers) page.push('news', number);
  expect(await page.evaluate('heard')).toEqual(numbers.flatMap(number => [number, `after ${number}`]));
});

test('only own documents have the bridge, and forged calls are refused', async () => {
  await started;
  const window = shell.windows.create({ ...size, content: 'frame' });
  await show(window.addView(ownView).page, ownPage);
  const other = await show(window.addView({ content: 'outside', place: 'top' }).page, otherFile);
  const forge = `(() => {
    const call = (number, message) => shellTell(JSON.stringify({ document: 'forged', number, message }));
    call(1, { kind: 'send', channel: 'set', args: ['key', 'forged'] });
    call(2, { kind: 'key', key: null });
    const request = new XMLHttpRequest();
    request.open('POST', 'https://host.invalid/', false);
    request.send(JSON.stringify({ document: 'forged', after: 1, question: { kind: 'sync', channel: 'get', args: [] } }));
    let neighbour;
    try { neighbour = typeof parent.frames[0].host } catch { neighbour = 'out of reach' }
    return [typeof host, request.responseText, neighbour];
  })()`;
  expect(await other.evaluate(forge)).toEqual([
    'undefined',
    '{"error":{"message":"Refused"}}',
    'out of reach',
  ]);
  expect(kept.get('key')).not.toBe('forged');
  expect(warnings.filter(line => line.includes('refused a call'))).toHaveLength(3);
});

test('a closing page saves once, while the host still answers it', async () => {
  const page = await openOwnPage();
  kept.set('account', 'mine');
  await page.evaluate(
    `addEventListener('beforeunload', () => {
      host.send('saved', [host.sync('get', ['account'])]);
      host.send('saved', ['x'.repeat(1e6)]);
    }); 0`,
  );
  const window = shell.windows.of(page)!;
  const closed = next(window.closed);
  window.close();
  await closed;
  expect(saved).toEqual(['mine', 'x'.repeat(1e6)]);
  expect(page.destroyed).toBe(true);
});

/** Of the pages, as when one of them crashes: own pages share a process. */
function killPageProcesses(): void {
  for (const pid of readdirSync('/proc').filter(name => /^\d+$/.test(name))) {
    try {
      const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8');
      const isOfPages = command.includes('--type=renderer') && !command.includes('--extension-process');
      if (isOfPages && command.includes(folder)) process.kill(Number(pid), 'SIGKILL');
    } catch {
      // It has just ended.
    }
  }
}

test('what a window showed comes back when the process of its pages dies', async () => {
  await started;
  const view = shell.windows.create({ ...size, content: 'frame' }).addView(ownView);
  await show(view.page, `${ownPage}#/place`);
  const back = next(view.page.loaded);
  killPageProcesses();
  await back;
  expect(await view.page.evaluate('location.hash + typeof host')).toBe('#/placeobject');
});

test.each([
  { where: 'a view', open: () => shell.windows.create({ ...size, content: 'frame' }).addView(ownView).page },
  { where: 'a window', open: () => shell.windows.create({ ...size, content: 'outside' }).page! },
])('what $where has yet to show comes, too, when the process of its pages dies', async ({ open }) => {
  await started;
  const answer = (response: ServerResponse) => setTimeout(() => response.end('here'), 1000);
  const server = createServer((_request, response) => void answer(response)).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close().closeAllConnections());
  await once(server, 'listening');
  const page = open();
  page.load(`http://127.0.0.1:${(server.address() as AddressInfo).port}/slow`);
  await once(server, 'request');
  killPageProcesses();
  await expect.poll(() => page.url).toMatch('/slow');
});

test('a missing first page is told with its reason, and the view shows another', async () => {
  await started;
  const { page } = shell.windows.create({ ...size, content: 'frame' }).addView(ownView);
  const missing = `${ownPage}.missing`;
  const failed = next(page.loadFailed);
  page.load(missing);
  expect(await failed).toEqual([{ code: -6, description: 'ERR_FILE_NOT_FOUND', url: missing }]);
  await show(page, ownPage);
  expect(await page.evaluate('typeof host')).toBe('object');
});

test("in a page of the host's own making buttons and links lead somewhere, but not with every mouse button", async () => {
  await started;
  const { page } = shell.windows.create({ ...size, content: 'outside' });
  const places = '<form><button formaction="https://button.invalid/"></form><a href="https://link.invalid/">';
  await show(page!, `data:text/html,${encodeURIComponent(places)}`);
  const wanted: string[] = [];
  page!.navigationWanted.on((navigation, url) => {
    navigation.hold();
    wanted.push(url);
  });
  await page!.evaluate(`(() => {
    const menuClick = new MouseEvent('auxclick', { button: 2, bubbles: true, cancelable: true });
    document.links[0].dispatchEvent(menuClick);
    document.querySelector('button').click();
    document.links[0].click();
  })()`);
  await expect.poll(() => wanted).toEqual(['https://button.invalid/', 'https://link.invalid/']);
});

test('a second launch hands its arguments to the first', async () => {
  await started;
  const heard = next(shell.app.secondLaunch);
  const profile = path.join(folder, 'data/browser');
  // This one is killed on the way.
  await once(
    connect(readFileSync(path.join(profile, 'instance-socket'), 'utf8'))
      .end('["harbel:/')
      .resume(),
    'close',
  );
  expect(await new InstanceLock(profile, console).take(['harbel://open'])).toBe(false);
  expect(await heard).toEqual([['harbel://open']]);
});
