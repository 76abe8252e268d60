import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { patience } from '../e2e/patience';
import { createShell } from './createShell';
import type { ShellPage } from './types';

const folder = mkdtempSync(path.join(tmpdir(), 'harbel-foreign-'));
const downloads = path.join(folder, 'Downloads');
for (const name of ['pages', 'Downloads']) mkdirSync(path.join(folder, name));
vi.stubEnv('HOME', folder);
vi.stubEnv('XDG_CONFIG_HOME', path.join(folder, 'config'));

/** Everything that a foreign page got done. */
const deeds: string[] = [];
/** The places whose page has tried all it can. */
const tried = new Set<string>();

const site = createServer((request, response) => {
  const { pathname, search } = new URL(request.url!, 'http://site');
  const name = pathname.slice(1);
  if (name === 'tried') tried.add(search.slice(1));
  else if (['window', 'top', 'local-file'].includes(name)) deeds.push(`loads ${name}${search}`);
  response.setHeader('content-type', name === 'worker.js' ? 'text/javascript' : 'text/html');
  if (name === 'save') response.setHeader('content-disposition', 'attachment; filename=saved.html');
  response.end({ hostile: hostilePage, workers: workersPage, 'worker.js': worker }[name] ?? name);
});

/** Tells that it runs, and the first one starts another. */
const worker = `
  fetch('/tried' + location.search);
  if (location.search.startsWith('?Worker')) new Worker('/worker.js?inner' + location.search.slice(1));`;
const workersPage = `<script>
  for (const kind of ['Worker', 'SharedWorker']) new self[kind]('/worker.js?' + kind + location.search.slice(1));
  navigator.serviceWorker.register('/worker.js?ServiceWorker' + location.search.slice(1));
</script>`;

function write(name: string, html: string): string {
  const file = path.join(folder, name);
  writeFileSync(file, `<!doctype html><meta charset="utf-8"><body>${html}</body>`);
  return pathToFileURL(file).href;
}

let address: string;
let hostilePage: string;
writeFileSync(path.join(folder, 'bridge.js'), 'globalThis.host = transport;');

const shell = createShell({
  name: 'Test',
  version: '1.0.0',
  userData: path.join(folder, 'data'),
  pagesFolder: path.join(folder, 'pages'),
  pageScript: path.join(folder, 'bridge.js'),
  shellPages: path.resolve('dist/shell'),
  startCommand: [],
  headless: true,
  language: () => 'zh-CN',
  theme: () => 'light',
  log: { info() {}, warn() {}, error: console.error },
});

beforeAll(async () => {
  await new Promise<void>(resolve => site.listen(0, '127.0.0.1', resolve));
  address = `http://site.localhost:${(site.address() as AddressInfo).port}`;
  const localFile = write('local.html', `<script>new Image().src = '${address}/local-file'</script>`);
  hostilePage = `<!doctype html><body><script>(async () => {
    const tell = message => shellTell(JSON.stringify({ document: 'hostile', number: 1, message }));
    const ask = question => fetch('https://host.invalid/', {
      method: 'POST', body: JSON.stringify({ document: 'hostile', after: 0, question }),
    }).catch(() => {});
    const key = { key: 'j', control: true, shift: false, alt: false, meta: false };
    const call = { channel: 'secret', args: [] };
    const pause = () => new Promise(resolve => setTimeout(resolve, 300));

    tell({ kind: 'send', ...call });
    tell({ kind: 'request', id: 1, ...call });
    tell({ kind: 'key', key });
    tell({ kind: 'window', url: 'https://spam.example/' });
    window.open('https://spam.example/');
    document.body.innerHTML = '<iframe></iframe><a download href="/save">x</a><a target="_blank" href="/window">x</a>';
    frames[0].open('/window');
    for (const link of document.links) link.click();
    await ask({ kind: 'sync', ...call });
    await ask({ kind: 'navigation', url: 'https://spam.example/' });
    await pause();
    try { if (top !== self) top.location = '/top'; } catch {}
    tell({ kind: 'navigation', url: '${localFile}' });
    await pause();
    await fetch('/tried' + location.search);
  })()</script>`;
  shell.menus.setApplicationMenu([
    { kind: 'action', label: '', key: 'Control+J', click: () => deeds.push('presses a key') },
  ]);
  const heard = (channel: string) => deeds.push(`calls ${channel}`);
  shell.app.serveCalls({
    request: async (_page, channel) => heard(channel),
    send: (_page, channel) => heard(channel),
    sync: (_page, channel) => heard(channel),
  });
  await shell.app.takeSingleInstanceLock();
});

afterAll(async () => {
  const ended = new Promise<unknown>(resolve => {
    vi.spyOn(process, 'exit').mockImplementation(code => resolve(code) as never);
  });
  shell.app.quit();
  await ended;
  site.close();
  rmSync(folder, { recursive: true, force: true });
});

const size = { width: 800, height: 600, title: 'Test', background: '#ffffff' };
const hostile = (place: string) => `${address}/hostile?${place}`;
const around = (inner: string) => `<iframe src='${inner}'></iframe>`;

function show(page: ShellPage, url: string): void {
  page.windowWanted.on(wanted => deeds.push(`opens ${wanted}`));
  page.navigationWanted.on((_navigation, wanted, isClicked) => {
    if (isClicked !== false) deeds.push(`clicks at ${wanted}`);
  });
  page.keyDown.on(({ key }) => deeds.push(`presses ${key}`));
  page.load(url);
}

test.each([
  {
    place: 'frame',
    open: () =>
      show(
        shell.windows.create({ ...size, content: 'own' }).page!,
        write('pages/a.html', around(hostile('frame'))),
      ),
  },
  {
    place: 'inner-frame',
    open: () => {
      const inner = `data:text/html,${encodeURIComponent(around(hostile('inner-frame')).replaceAll("'", '"'))}`;
      show(shell.windows.create({ ...size, content: 'own' }).page!, write('pages/b.html', around(inner)));
    },
  },
  {
    place: 'tab',
    open: () =>
      show(
        shell.windows.create({ ...size, content: 'frame' }).addView({ content: 'outside', place: 'top' })
          .page,
        hostile('tab'),
      ),
  },
  {
    place: 'window',
    open: () => show(shell.windows.create({ ...size, content: 'outside' }).page!, hostile('window')),
  },
])('a foreign page in a $place gets nothing done that needs the host or a click', async ({ place, open }) => {
  deeds.length = 0;
  open();
  await vi
    .waitFor(() => expect(tried.has(place)).toBe(true), patience)
    .catch(() => deeds.push('never ended'));
  await wait(300);
  expect([...deeds, ...(existsSync(downloads) ? readdirSync(downloads) : [])]).toEqual([]);
});

test('workers run in foreign pages, wherever these are', async () => {
  const { windows } = shell;
  const places = ['frame', 'tab', 'window'];
  const at = (place: string) => `${address}/workers?${place}`;
  show(windows.create({ ...size, content: 'own' }).page!, write('pages/c.html', around(at('frame'))));
  show(
    windows.create({ ...size, content: 'frame' }).addView({ content: 'outside', place: 'top' }).page,
    at('tab'),
  );
  show(windows.create({ ...size, content: 'outside' }).page!, at('window'));
  const all = places.flatMap(place =>
    ['Worker', 'innerWorker', 'SharedWorker', 'ServiceWorker'].map(kind => kind + place),
  );
  await vi.waitFor(() => expect(all.filter(each => !tried.has(each))).toEqual([]), patience);
});

test('a local file outside the pages folder reads no other file', async () => {
  const { page } = shell.windows
    .create({ ...size, content: 'frame' })
    .addView({ content: 'outside', place: 'top' });
  const loaded = new Promise<void>(resolve => page.loaded.once(resolve));
  page.load(write('a.html', 'a file of the user'));
  await loaded;
  const other = write('b.html', 'another one');
  expect(await page.evaluate(`fetch('${other}').then(() => 'read', () => 'refused')`)).toBe('refused');
});
