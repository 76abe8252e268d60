// What it costs a person that the client reports: in turn with collectors, without any, and with some that never answer.
// Needs a built client (npm run build). With --idle also ten minutes in which nobody does anything.
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import type { ReportBody } from '../cloud/collectors/ReportTable';
import { type Client, dropFiles, until } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { median } from './drive/figures';

const files = 2000;
const rounds = 3;
const off = JSON.stringify({ beaconHost: '', telemetryAddress: '', crashReportAddress: '' });
const ways = { with: {}, without: { VD_CONFIG: off }, hanging: {} } as const;
type Way = keyof typeof ways;
type Figures = Record<'frame' | 'longest' | 'upload' | 'memory', number>;

const machine = await Machine.start();
const cloud = machine.cloudClient();
const bodies = async () => (await cloud.control('GET', 'reports?raw=1')) as ReportBody[];

async function start(way: Way): Promise<{ client: Client; page: Frame; frame: number }> {
  const hang = [{ path: '/collect' }, { path: '/rum/' }, { path: '/kv' }].map(match => ({
    match,
    hang: true,
    times: 1_000_000,
  }));
  await cloud.control('PUT', 'faults', way === 'hanging' ? hang : []);
  const began = Date.now();
  const client = await machine.startClient({ env: ways[way] });
  const page = await client.page('index');
  const seen = await page.waitForFunction(() => document.querySelector('.storage-button') && Date.now());
  return { client, page, frame: ((await seen.jsonValue()) as number) - began };
}

/** All files go up from a folder of their own, so that none is there already. */
async function measure(way: Way, round: number): Promise<Figures> {
  const folder = path.join(machine.folder, `${way} ${round}`);
  mkdirSync(folder);
  for (let at = 0; at < files; at++) writeFileSync(path.join(folder, `${at}.txt`), `${way} ${round} ${at}`);
  const { client, page, frame } = await start(way);
  await page.evaluate(() => {
    location.hash = '/files/all';
  });
  await page.locator('[data-row-id]:visible').first().waitFor();
  await page.evaluate(`
    globalThis.longest = 0;
    let last = performance.now();
    const look = now => { longest = Math.max(longest, now - last); last = now; requestAnimationFrame(look); };
    requestAnimationFrame(look);`);
  const began = performance.now();
  await dropFiles(page, [folder]);
  await page.locator('.side-entry', { hasText: '传输' }).click();
  await page.getByRole('tab', { name: `完成 (${files})` }).waitFor({ timeout: 600_000 });
  const upload = performance.now() - began;
  const longest = (await page.evaluate('longest')) as number;
  const session = await page.page().context().newCDPSession(page.page());
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await page.getByRole('button', { name: '清空全部记录' }).click();
  await page.getByRole('button', { name: '确定' }).click();
  await client.quit();
  return { frame, longest, upload, memory: usedSize / 1024 / 1024 };
}

try {
  const first = await machine.startClient();
  await first.signIn();
  await first.quit();
  const all: Record<Way, Figures[]> = { with: [], without: [], hanging: [] };
  for (let round = 0; round < rounds; round++)
    for (const way of Object.keys(ways) as Way[]) all[way].push(await measure(way, round));
  const middle = (way: Way, figure: keyof Figures) => median(all[way].map(each => each[figure]));
  const labels = {
    frame: 'start to the painted frame, ms',
    longest: `longest frame while ${files} files come in, ms`,
    upload: `${files} small files up, ms`,
    memory: 'memory of the page after it, MiB',
  };
  for (const [figure, label] of Object.entries(labels) as [keyof Figures, string][]) {
    const without = middle('without', figure);
    const told = (['with', 'hanging'] as const).map(way => {
      const value = middle(way, figure);
      return `${way} ${value.toFixed(0)} (${(value / without).toFixed(2)})`;
    });
    console.log(`${label.padEnd(48)} without ${without.toFixed(0)}, ${told.join(', ')}`);
  }
  const requests = (await bodies()).filter(({ source }) => source === 'telemetry').length;
  console.log(`requests with events for each run: ${(requests / rounds).toFixed(0)}`);

  if (process.argv.includes('--idle')) {
    const { client } = await start('with');
    await wait(10_000);
    const before = (await bodies())[0]?.id ?? 0;
    await wait(10 * 60_000);
    const later = (await bodies()).filter(({ id }) => id > before);
    console.log(`reports in ten idle minutes: ${later.length}`);
    await client.quit();
  }
  await until(() => machine.clientProcesses().length === 0);
} finally {
  await machine.stop();
}
