// How fast photos and recent activity are on the screen. Needs a built client: npm run build. With --quick fewer photos
// are looked at. The figures say most on an idle machine.
import { setTimeout as wait } from 'node:timers/promises';
import type { LoggedRequest } from '../cloud/control/RequestLog';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { Client, demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { FilesPage, text } from './drive/FilesPage';
import { framesOf, longestOf, median, print, printHeads, quantile } from './drive/figures';
import { listShown, PhotosPage, picturesShown } from './drive/PhotosPage';
import { processMemory } from './drive/processMemory';

const isQuick = process.argv.includes('--quick');
const photos = 50_000;
const pageSize = 100;
const smooth = 'no frame over 50 ms';

async function restart(): Promise<PhotosPage> {
  await client.quit();
  client = await machine.startClient();
  const frame = await client.page('index');
  await frame.locator('.storage-button').waitFor();
  await wait(2000);
  return new PhotosPage(frame);
}

/** How long a page takes that shows these pictures and nothing else. */
const loadBare = ({ frame }: PhotosPage, pictures: string[]): Promise<number> =>
  frame.evaluate(
    pictures =>
      new Promise(resolve => {
        const start = performance.now();
        const page = document.createElement('iframe');
        page.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%';
        page.srcdoc = pictures.map(src => `<img width="128" height="128" src="${src}">`).join('');
        page.onload = () => requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
        document.body.append(page);
      }),
    pictures,
  );

async function open(page: PhotosPage): Promise<PhotosPage> {
  await page.watch(page.open, picturesShown);
  const pictures = await page.shownPictures();
  const bare = await loadBare(await restart(), pictures);
  const next = await restart();
  const opened = await next.watch(next.open, listShown, picturesShown);
  print('open after a restart: the list', 'frame 1', opened.seen[0]!);
  print('open after a restart: all pictures', '1.5 × bare', {
    ...opened.seen[1]!,
    bare,
    longest: longestOf(opened),
  });
  return next;
}

/** When each page of the photo list was asked for. */
async function pageTimes(): Promise<number[]> {
  const log = (await cloud.control('GET', 'log')) as LoggedRequest[];
  return log.filter(({ command }) => command?.endsWith('/LibPageListGet')).map(({ time }) => time);
}

async function loadAll(page: PhotosPage): Promise<void> {
  const { LibPageListGet } = harbelFileLibClient;
  await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, times: 1e9, delayMs: 60 }]);
  const start = performance.now();
  for (let offset = 0; offset < photos; offset += pageSize)
    await cloud.call(LibPageListGet, { lib_id: 2, group_id: 0, sort_type: 3, offset, count: pageSize });
  const bare = performance.now() - start;
  const before = (await pageTimes()).length;
  await page.groupBy('年');
  const folded = await page.watch(() => page.foldAll(), text('已经到底了'));
  const times = (await pageTimes()).slice(before);
  const took = times.slice(1).map((time, at) => time - times[at]!);
  print('fold all, to the last page', `1.5 × bare, ${smooth}`, {
    ...folded.seen[0]!,
    bare,
    longest: longestOf(folded),
  });
  print('one of the last pages, beside one of the first', '1.2 × as long', {
    ms: median(took.slice(-20)),
    bare: median(took.slice(0, 20)),
  });
  await cloud.control('PUT', 'faults', []);
  await page.foldAll();
}

async function drag(page: PhotosPage): Promise<void> {
  await page.groupBy('日');
  await page.toTop();
  await wait(2000);
  await page.frame.evaluate(() => {
    performance.clearResourceTimings();
    performance.setResourceTimingBufferSize(1e6);
  });
  const screen = (await page.shownPictures()).length;
  const { watched, picturesAfter } = await page.drag(2);
  const count = await page.frame.evaluate(() => {
    // It would grow with every picture to come.
    performance.setResourceTimingBufferSize(0);
    return performance.getEntriesByType('resource').filter(({ name }) => name.includes('//thumb')).length;
  });
  print('drag through all: pictures after the stop', `1 s, ${smooth}`, {
    ms: picturesAfter,
    longest: longestOf(watched),
  });
  console.log(`pictures asked for: ${count}, that is ${(count / screen).toFixed(1)} screens (goal: 3)`);
}

async function change(page: PhotosPage): Promise<void> {
  await page.toTop();
  const steps: [string, () => Promise<void>, string][] = [
    ['group by year', () => page.groupBy('年'), shows('.date-heading', /^\d{4}年$/)],
    ['group by month', () => page.groupBy('月'), shows('.date-heading', /^\d{4}-\d\d$/)],
    ['group by day', () => page.groupBy('日'), shows('.date-heading', /^\d{4}-\d\d-\d\d$/)],
    ['as a list', () => page.showAs('列表视图'), shows('.file-row', /./)],
    ['as a grid', () => page.showAs('宫格视图'), `document.querySelector('.photo-card')`],
    ['select all', () => page.press('Control+a'), `!${isSelected(false)}`],
    ['select none', () => page.press('Escape'), `!${isSelected(true)}`],
  ];
  for (const [what, act, isDone] of steps) {
    const watched = await page.watch(act, isDone);
    print(what, smooth, { ...watched.seen[0]!, longest: longestOf(watched) });
    await wait(500);
  }
  await page.frame
    .locator('.photo-card')
    .nth(5)
    .click({ modifiers: ['Control'] });
  await page.press('Delete');
  const confirm = page.frame.getByRole('alertdialog').getByRole('button', { name: '删除' });
  const deleted = await page.watch(() => confirm.click(), text('已删除 1 项'));
  print('delete one', smooth, { ...deleted.seen[0]!, longest: longestOf(deleted) });
}

const isSelected = (state: boolean) => `document.querySelector('.photo-card[aria-selected="${state}"]')`;
const shows = (selector: string, pattern: RegExp) =>
  `${pattern}.test(document.querySelector('${selector}')?.textContent ?? '')`;

/** Of the process that has grown most: all own pages are in it. */
async function pageMemory(): Promise<number> {
  const session = await client.browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  return Math.max(
    ...processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => processMemory(id)),
  );
}

/** Leaves the client alone for a while. As long as a page is watched, the browser keeps whatever it has loaded. */
async function leaveAlone(): Promise<PhotosPage> {
  await client.browser.close();
  await wait(10_000);
  client = await Client.connect(client.program, machine.userData);
  return new PhotosPage(await client.page('index'));
}

async function memory(page: PhotosPage): Promise<PhotosPage> {
  await page.groupBy('年');
  await page.toTop();
  let shown = 0;
  for (const count of isQuick ? [1000, 5000] : [1000, 15_000, photos]) {
    await page.leafThrough(count - shown);
    do page = await leaveAlone();
    while (!(await page.leafed()));
    page = await leaveAlone();
    shown += (await page.leafed())!;
    console.log(`memory after ${shown} pictures: ${(await pageMemory()).toFixed(0)} MiB`);
  }
  return page;
}

async function scrollHome({ frame }: PhotosPage): Promise<void> {
  await frame.getByRole('button', { name: '首页', exact: true }).click();
  const home = new FilesPage(frame);
  // All of it has to be there before its end can be reached.
  await frame.locator('.list-body').evaluate(async list => {
    while (!list.textContent.includes('没有更多了')) {
      list.scrollTop = list.scrollHeight;
      await new Promise(requestAnimationFrame);
    }
    list.scrollTop = 0;
  });
  for (const [way, runs] of await home.scroll()) {
    print(`scroll 60 days of activity, ${way}: 95 % of frames`, smooth, {
      ms: quantile(framesOf(runs), 0.95),
      longest: longestOf(...runs),
    });
  }
}

const machine = await Machine.start();
const cloud = machine.cloudClient();
let client: Client;
try {
  await cloud.signIn(demoAccount);
  await cloud.control('POST', 'photos', { path: '/照片', photos, years: 10, albums: 20 });
  await cloud.control('POST', 'activity', { days: 60 });
  client = await machine.startClient();
  printHeads(`${photos} photos`);
  const page = await open(new PhotosPage(await client.signIn()));
  await loadAll(page);
  await drag(page);
  await change(page);
  await scrollHome(await memory(page));
} finally {
  await machine.stop();
}
