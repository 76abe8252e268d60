// What it costs the main page that it is watched, beside a client that has no collectors. Needs a built client.
// With --idle also ten minutes of use, and ten in which nobody does anything.
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { ReportBody, StoredReport } from '../cloud/collectors/ReportTable';
import { makeConfig } from '../common/config';
import { demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { moduleInBrowser } from '../e2e/moduleInBrowser';
import { median, quantile } from './drive/figures';
import { WatchedPage } from './kit/WatchedPage';

const rounds = 5;
const folder = 'large';
const largeBytes = 300 * 1024 * 1024;
const off = JSON.stringify({ telemetryAddress: '', crashReportAddress: '' });

function print(what: string, goal: string, unit: string, watched: number, bare?: number): void {
  const figures = [watched.toFixed(2), unit.padEnd(4), bare?.toFixed(2), bare && (watched / bare).toFixed(2)];
  const columns = figures.map(figure => String(figure ?? '').padStart(9)).join('');
  console.log(`${what.padEnd(44)}${columns}   ${goal}`);
}

/** Small answers, and one text that is larger than what anybody keeps. */
const server = createServer((request, response) => {
  response.setHeader('access-control-allow-origin', '*');
  if (request.url !== '/large') {
    response.setHeader('content-type', 'application/json');
    response.end('{}');
    return;
  }
  response.setHeader('content-type', 'text/plain');
  const piece = Buffer.alloc(1024 * 1024, 'x');
  let left = largeBytes / piece.length;
  const write = () => {
    while (left-- > 0) if (!response.write(piece)) return void response.once('drain', write);
    response.end();
  };
  write();
});
await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
const address = `http://www.harbel.localhost:${(server.address() as AddressInfo).port}`;

// What the pages do, as they read it.
const byFetch = `() => fetch('${address}/small').then(answer => answer.text())`;
const byXhr = `() => new Promise(resolve => {
  const request = new XMLHttpRequest();
  request.onloadend = resolve;
  request.open('GET', '${address}/small');
  request.send();
})`;
const readSync = `() => vdBridge.fs.existsSync('/')`;
const readLarge = `async () => {
  const reader = (await fetch('${address}/large')).body.getReader();
  while (!(await reader.read()).done);
}`;
const reportMany = `() => {
  // The collector knows what is reported by hand by its level, and refuses others.
  for (let event = 0; event < 10_000; event++) globalThis.Oxwell?.report({ level: 'dau', msg: String(event) });
}`;

/** In pages that have run nothing before. */
async function startBoth(): Promise<void> {
  const entry = new URL('kit/bothMonitors.ts', import.meta.url);
  const file = path.join(machine.folder, 'start.html');
  writeFileSync(file, '<!doctype html><title>Start</title>');
  const { page, script, close } = await moduleInBrowser('monitors', entry, `file://${file}`);
  const times: number[] = [];
  while (times.length < 20) {
    await page.reload();
    times.push(
      await page.evaluate<number>(`(async () => {
        globalThis.vdBuild = ${JSON.stringify(makeConfig(Number(machine.env.VD_CLOUD_PORT)))};
        // The client has opened it by then, whoever watches.
        void localStorage.length;
        const start = performance.now();
        const script = document.createElement('script');
        script.textContent = ${JSON.stringify(script)};
        document.head.append(script);
        monitors.initPageMonitor({ appVersion: '1', isDev: false });
        monitors.initTarrowTelemetry({ appVersion: '1', osArch: 'x64', appEnv: 'PRODUCTION', isDev: false });
        await new Promise(resolve => setTimeout(resolve));
        return performance.now() - start;
      })()`),
    );
  }
  await close();
  print('start of both instances', 'under 10 ms', 'ms', median(times));
  print('their script', '', 'KB', script.length / 1000);
}

const machine = await Machine.start();
const other = await Machine.start({ cloud: machine.cloud });
other.env.VD_CONFIG = off;
const cloud = machine.cloudClient();
const bodies = async () => (await cloud.control('GET', 'reports?raw=1')) as ReportBody[];

const reports = async () => (await cloud.control('GET', 'reports')) as StoredReport[];

async function open(machine: Machine): Promise<WatchedPage> {
  const client = await machine.startClient();
  const frame = await client.signIn();
  await frame.getByText(folder, { exact: true }).waitFor();
  return new WatchedPage(machine, client, frame);
}

/** In turn, so that both pages see the same weather. */
async function inTurn<Value>(work: (page: WatchedPage) => Promise<Value>, times = rounds) {
  const found: [watched: Value[], bare: Value[]] = [[], []];
  for (let round = 0; round < times; round++)
    for (const which of round % 2 ? ([1, 0] as const) : ([0, 1] as const))
      found[which].push(await work(pages[which]));
  return found;
}

await cloud.signIn(demoAccount);
await cloud.fill(`/${folder}`, 50_000);
const plugins = ['pv', 'session', 'api', 'asset_speed', 'error', 'page_performance', 'web_vitals'];
const sampleMap = Object.fromEntries(plugins.map(name => [name, 100]));
await cloud.control('PUT', 'collectors', { sampleMap });
await startBoth();
const pages = [await open(machine), await open(other)] as const;
await wait(5000);

try {
  for (const [what, work] of [
    ['a small request by fetch', byFetch],
    ['a small request by XHR', byXhr],
  ] as const) {
    const [watched, bare] = await inTurn(page => page.times(work, 1000 / rounds));
    print(what, 'ratio 1.05', 'ms', median(watched.flat()), median(bare.flat()));
  }
  await wait(3000);
  const last = (await bodies())[0]!.id;
  const [watchedReads, bareReads] = await inTurn(page => page.times(readSync, 1000 / rounds));
  print('a synchronous read', 'ratio 1.05', 'ms', median(watchedReads.flat()), median(bareReads.flat()));
  await wait(3000);
  print(
    'requests with reports of them',
    'none',
    '',
    (await bodies()).filter(({ id, source }) => id > last && source === 'page').length,
  );

  const [watchedMemory, bareMemory] = await inTurn(page => page.memoryFor(readLarge), 3);
  print('memory for 300 MiB by fetch', '20 MiB more', 'MiB', median(watchedMemory), median(bareMemory));

  const [watchedFrames, bareFrames] = await inTurn(page => page.scroll(folder));
  const longest = (frames: number[][]) => median(frames.map(each => Math.max(...each)));
  print(
    'longest frame in a folder of 50,000',
    '50 ms or ratio 1.1',
    'ms',
    longest(watchedFrames),
    longest(bareFrames),
  );
  const most = (frames: number[][]) => quantile(frames.flat(), 0.95);
  print('95 % of the frames', 'ratio 1.05', 'ms', most(watchedFrames), most(bareFrames));

  const [watchedBlocks, bareBlocks] = await inTurn(page => page.longestBlockAfter(reportMany), 3);
  print('longest block after 10,000 events', '50 ms', 'ms', median(watchedBlocks), median(bareBlocks));

  if (process.argv.includes('--idle')) {
    for (const [what, goal, work] of [
      ['use', '', (page: WatchedPage) => page.useFor(600_000)],
      ['idle minutes', 'the health report alone', () => wait(600_000)],
    ] as const) {
      await wait(20_000);
      const last = (await bodies())[0]!.id;
      const lastReport = (await reports())[0]!.id;
      const before = pages.map(page => page.processorTime());
      await Promise.all(pages.map(work));
      const [watched, bare] = pages.map((page, which) => (page.processorTime() - before[which]!) / 1000);
      const sent = (await bodies()).filter(({ id, source }) => id > last && source !== 'usage');
      print(`ten minutes of ${what}: requests`, goal, '', sent.length);
      const names = (await reports())
        .filter(({ id, source }) => id > lastReport && source !== 'usage')
        .map(({ name }) => name);
      console.log(`  ${[...new Set(names)].join(', ')}`);
      print('sent meanwhile', '', 'KB', sent.reduce((sum, { bytes }) => sum + bytes, 0) / 1000);
      print('processor time', '', 's', watched!, bare);
    }
  }
  for (const { client } of pages) await client.quit();
} finally {
  await other.stop();
  await machine.stop();
  server.closeAllConnections();
  server.close();
}
