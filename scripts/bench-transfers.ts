// How fast files go up and come down in the running client, beside cp and sha1sum, and what keeping long lists costs its
// page. Needs a built client (npm run build), Xvfb and openbox. With --quick each is tried once, and with --large, --small
// or --lists only that part.
import { execFileSync } from 'node:child_process';
import { randomBytes, randomFillSync } from 'node:crypto';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { channels } from '../bridge/channels';
import { invoke } from '../e2e/bridge';
import { dropFiles, until } from '../e2e/client';
import { isInstalled, Machine } from '../e2e/machine';
import { AppStorageDatabase } from '../main/storage/AppStorageDatabase';
import { FilesPage } from './drive/FilesPage';
import { median, print, printHeads } from './drive/figures';

type Window = 'shown' | 'minimised';
type Times = Record<`${'up' | 'down'} ${Window}` | 'copy', number[]>;

const runs = process.argv.includes('--quick') ? 1 : 3;
const limitMs = 600_000;
const parts = ['large', 'small', 'lists'].filter(part => process.argv.includes(`--${part}`));
const isWanted = (part: string) => !parts.length || parts.includes(part);

async function showTransfers({ frame }: FilesPage, direction: '上传' | '下载'): Promise<void> {
  await frame.locator('.side-entry', { hasText: '传输' }).click();
  await frame.getByRole('tab', { name: direction }).click();
}

/** From the start until the list says that all is done. */
async function timed(
  direction: '上传' | '下载',
  window: Window,
  start: () => Promise<void>,
): Promise<number> {
  const tab = page.frame.getByRole('tab', { name: direction });
  const startedAt = performance.now();
  await start();
  await showTransfers(page, direction);
  await until(async () => !(await tab.textContent())?.endsWith(' (0)'));
  if (window === 'minimised') await invoke(page.frame, channels.window.minimize);
  const end = await page.frame.waitForFunction(endOfAll, direction, { timeout: limitMs });
  const ms = performance.now() - startedAt;
  if ((await end.jsonValue()) === 'failed') throw new Error(`${direction}: 失败`);
  // Another start brings the window back.
  if (window === 'minimised') await machine.runClient().ended;
  await page.open();
  return ms;
}

/** In the page, which looks when it changes: asked again and again from outside, it would have more to do with that. */
async function endOfAll(direction: string): Promise<'done' | 'failed'> {
  for (;;) {
    const tabs = [...document.querySelectorAll('[role="tab"]')];
    if (tabs.some(({ textContent }) => textContent === `${direction} (0)`)) return 'done';
    // What has failed stands below all that still moves.
    if (document.querySelector('.transfer-row')?.querySelector('[aria-label="失败"]')) return 'failed';
    await new Promise<void>(resolve =>
      new MutationObserver((_, observer) => {
        observer.disconnect();
        resolve();
      }).observe(document, { subtree: true, childList: true, characterData: true }),
    );
  }
}

function makeFiles(folder: string, count: number): void {
  for (let at = 0; at < count; at++) {
    const below = path.join(folder, `${at % 40}`);
    mkdirSync(below, { recursive: true });
    writeFileSync(path.join(below, `${at}.bin`), randomBytes(16 * 1024));
  }
}

/** What no transfer can do without, in milliseconds. */
function copyBare(source: string): number {
  const copy = `${source}, copied`;
  const startedAt = performance.now();
  execFileSync('sh', ['-c', 'cp -r "$0" "$1" && find "$1" -type f -exec sha1sum {} +', source, copy]);
  const ms = performance.now() - startedAt;
  rmSync(copy, { recursive: true });
  return ms;
}

/**
 * With new content each time: the cloud wants none of what it has. The first to write into memory that a virtual machine
 * has long not used waits for it, up to ten times as long as the next. So a copy goes before each of them.
 */
async function upAndDown(title: string, make: (source: string) => void): Promise<Times> {
  const times: Times = {
    'up shown': [],
    'up minimised': [],
    'down shown': [],
    'down minimised': [],
    copy: [],
  };
  for (let run = 1; run <= runs; run++) {
    for (const window of ['shown', 'minimised'] as const) {
      const name = `${title}, ${window} ${run}`;
      const source = path.join(machine.folder, name);
      const target = path.join(machine.env.HOME!, 'Downloads', name);
      make(source);
      copyBare(source);
      times[`up ${window}`].push(await timed('上传', window, () => dropFiles(page.frame, [source])));
      await page.select(name);
      await page.press('Control+d');
      await page.frame.getByRole('dialog', { name: '下载到' }).waitFor();
      copyBare(source);
      times[`down ${window}`].push(await timed('下载', window, () => page.press('Enter')));
      rmSync(target, { recursive: true });
      times.copy.push(copyBare(source));
      rmSync(source, { recursive: true });
    }
  }
  return times;
}

function compareWindows(title: string, times: Times): void {
  for (const way of ['up', 'down'] as const) {
    const [ms, bare] = [median(times[`${way} minimised`]), median(times[`${way} shown`])];
    print(`${title} ${way}, minimised and shown`, '1.1', { ms, bare });
  }
}

/** What it costs to keep so many unfinished uploads. */
async function keep(count: number): Promise<void> {
  await machine.forgetClient();
  await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 10 }]);
  const client = await machine.startClient();
  const page = new FilesPage(await client.signIn());
  const source = path.join(machine.folder, `${count} kept`);
  makeFiles(source, count);
  await page.open();
  await dropFiles(page.frame, [source]);
  await showTransfers(page, '上传');
  const isListed = () =>
    page.frame.evaluate(count => {
      const row = document.querySelector<HTMLElement>('.transfer-row');
      return row && document.querySelector('.list-body')!.scrollHeight >= count * row.offsetHeight;
    }, count);
  await until(isListed, limitMs);
  await page.open();
  // Whatever changes is written five seconds later.
  const extra = path.join(machine.folder, `one more than ${count}`);
  writeFileSync(extra, 'x');
  await dropFiles(page.frame, [extra]);
  await wait(2000);
  const longest = await page.frame.evaluate(async () => {
    let longest = 0;
    for (let last = performance.now(), end = last + 10_000; last < end; ) {
      await new Promise(resolve => setTimeout(resolve));
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
    }
    return longest;
  });
  print(`${count} unfinished: longest block of the page`, '50 ms', { ms: longest });

  // The page is gone when the time is known: the host keeps it.
  await page.frame.evaluate(set => {
    const dispatch = window.dispatchEvent.bind(window);
    window.dispatchEvent = event => {
      window.dispatchEvent = dispatch;
      const startedAt = performance.now();
      const answer = dispatch(event);
      vdBridge.ipc.send(set, { key: 'bench', value: `${performance.now() - startedAt}` });
      return answer;
    };
  }, channels.storage.set);
  await client.quit();
  const storage = new AppStorageDatabase(AppStorageDatabase.defaultPath(machine.userData));
  print(`${count} unfinished: commit of the quit`, '1 s', { ms: Number(storage.get('bench')) });
  storage.close();
  await cloud.control('PUT', 'faults', []);
}

const missing = ['Xvfb', 'openbox'].filter(program => !isInstalled(program));
if (missing.length) {
  console.log(`Not installed: ${missing.join(', ')}`);
  process.exit();
}
const machine = await Machine.start({ display: true });
const cloud = machine.cloudClient();
const page = new FilesPage(await (await machine.startClient()).signIn());
try {
  await page.open();
  printHeads('files up and down');
  if (isWanted('large')) {
    const times = await upAndDown('1 GiB', file =>
      writeFileSync(file, randomFillSync(Buffer.alloc(2 ** 30))),
    );
    const bare = median(times.copy);
    print('1 GiB up, cp + sha1sum', 'under 1.5', { ms: median(times['up shown']), bare });
    print('1 GiB down, cp + sha1sum', 'under 1.3', { ms: median(times['down shown']), bare });
    compareWindows('1 GiB', times);
  }
  if (isWanted('small')) {
    const times = await upAndDown('2,000 files', folder => makeFiles(folder, 2000));
    for (const way of ['up', 'down'] as const) {
      const ms = median(times[`${way} shown`]);
      print(`2,000 files ${way}: ${(2_000_000 / ms).toFixed(0)} a second`, '200 a second', { ms });
    }
    compareWindows('2,000 files', times);
  }
  if (isWanted('lists')) for (const count of [2000, 10_000]) await keep(count);
} finally {
  await machine.stop();
}
