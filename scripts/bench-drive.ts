// How fast the drive is on the screen, beside what the web API alone costs. Needs a built client: npm run build.
// With --quick each journey is made once, and only without a delay. The figures say most on an idle machine.
import { setTimeout as wait } from 'node:timers/promises';
import '../bridge/page/globals';
import { channels } from '../bridge/channels';
import { clientAppId } from '../common/clientAppId';
import { commandPath, makeRequest } from '../common/wire/envelope';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { type Client, demoAccount, showFiles } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { BareDrive } from './drive/BareDrive';
import { FilesPage, text } from './drive/FilesPage';
import { framesOf, longestOf, median, print, printHeads, quantile } from './drive/figures';
import type { Watched } from './drive/frameWatch';
import { processorTime } from './drive/processMemory';

const isQuick = process.argv.includes('--quick');
const most = 50_000;
const sizes = [10, 1000, most];
/** How many folders of a size are opened, and as many with a picture in them. */
const foldersOf = (size: number) => (isQuick || size === most ? 1 : 3);

/** The folder around all that is opened; it is on the screen when the landmark is. */
const home = 'speed';
const landmark = '200';
const further = 'further';

interface Folder {
  name: string;
  size: number;
  key: string;
  hasPicture: boolean;
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function makeFolder(name: string, size: number, hasPicture = false): Promise<Folder> {
  const key = await cloud.fill(`/${home}/${name}`, size);
  if (hasPicture) await bare.addPicture(key);
  return { name, size, key, hasPicture };
}

async function makeFolders(delay: number): Promise<Folder[]> {
  const folders: Folder[] = [];
  for (const size of sizes) {
    for (let run = 1; run <= foldersOf(size); run += 1) {
      folders.push(await makeFolder(`${size} plain ${run}, ${delay} ms`, size));
      folders.push(await makeFolder(`${size} pictured ${run}, ${delay} ms`, size, true));
    }
  }
  return folders;
}

async function goHome(page: FilesPage): Promise<void> {
  await page.goUp(home);
  await page.row(landmark).waitFor();
}

/** Waits until the client asks for nothing more: it compares what it showed at once with the cloud later. */
async function quiet(): Promise<void> {
  for (let last = -1, calls = 0; last !== calls; await wait(1000)) {
    last = calls;
    calls = Object.values((await cloud.control('GET', 'calls')) as object).reduce(
      (sum, count) => sum + count,
      0,
    );
  }
}

/** Opens each folder by a click and goes back. */
async function open(page: FilesPage, when: string, folders: Folder[], goals: [first: string, whole: string]) {
  for (const size of sizes) {
    const watched: Watched[] = [];
    const listed: Awaited<ReturnType<BareDrive['list']>>[] = [];
    for (const { name, key } of folders.filter(folder => folder.size === size)) {
      listed.push(await bare.list(key));
      watched.push(await page.enter(name, size));
      await goHome(page);
      if (size === most) await quiet();
    }
    const [first = [], whole = []] = [0, 1].map(look => watched.map(({ seen }) => seen[look]!));
    print(`open ${size}, ${when}: first rows`, goals[0], {
      ms: median(first.map(({ ms }) => ms)),
      bare: median(listed.map(({ firstPage }) => firstPage)),
      frame: median(first.map(({ frame }) => frame)),
    });
    print(`open ${size}, ${when}: whole list`, goals[1], {
      ms: median(whole.map(({ ms }) => ms)),
      bare: median(listed.map(({ whole }) => whole)),
      longest: longestOf(...watched),
    });
  }
}

/** Waits until the host has the folder in its cache. */
async function isSaved({ frame }: FilesPage, { key, size }: Folder): Promise<void> {
  const head = [channels.cache.disk.getItemsHead, key] as const;
  const total = () =>
    frame.evaluate(([channel, key]) => vdBridge.ipc.invokeSync(channel, key, false)?.total ?? 0, head);
  for (let tries = 0; tries < 60 && (await total()) < size; tries += 1) await wait(500);
}

async function askService({ frame }: FilesPage): Promise<void> {
  const count = 200;
  const { protocol, name, cmd } = harbelOrdiskClient.DiskUserInfoGet;
  const request = {
    url: `http://www.harbel.localhost:${cloud.port}${commandPath(protocol, name)}?g_tk=5381`,
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: makeRequest(name, { cmd, uin: '', appid: clientAppId(false) }, {}),
  };
  const bareTimes: number[] = [];
  while (bareTimes.length < count)
    bareTimes.push(await timed(() => cloud.call(harbelOrdiskClient.DiskUserInfoGet, {})));
  const times = await frame.evaluate(
    async ([channel, request, count]) => {
      const times: number[] = [];
      while (times.length < count) {
        const start = performance.now();
        await vdBridge.ipc.invoke(channel, request);
        times.push(performance.now() - start);
      }
      return times;
    },
    [channels.network.request, request, count] as const,
  );
  print('a small web request of the page', '3 × bare', { ms: median(times), bare: median(bareTimes) });
}

async function restart(client: Client): Promise<{ client: Client; page: FilesPage }> {
  await client.quit();
  const start = Date.now();
  const next = await machine.startClient();
  const page = new FilesPage(await showFiles(await next.page('index')));
  await page.frame.locator('.storage-button').waitFor();
  print('start: the main window can be used', '', { ms: Date.now() - start });
  await page.row(home).waitFor();
  print('start: the main folder, first rows', '', { ms: Date.now() - start });
  await page.row(home).click();
  await page.row(landmark).waitFor();
  return { client: next, page };
}

async function rename(page: FilesPage, { name, size, key }: Folder): Promise<void> {
  const { files } = await bare.list(key);
  const bareTime = await timed(() => bare.rename(files[40]!, 'bare.txt'));
  await page.enter(name, size);
  await page.select('文件 3.txt');
  await page.press('F2');
  await page.type('new');
  const renamed = await page.watch(() => page.press('Enter'), text('new.txt'));
  const figures = { ...renamed.seen[0]!, bare: bareTime, longest: longestOf(renamed) };
  print(`rename one of ${size}`, 'bare + 2 frames', figures);
  await goHome(page);
}

async function moveAndDelete(page: FilesPage, delay: number): Promise<void> {
  const count = 1000;
  const { files } = await bare.list(await cloud.fill(`/bare ${delay}`, count));
  const bareTarget = await cloud.fill(`/bare target ${delay}`, 0);
  const moveTime = await timed(() => bare.move(files, bareTarget));
  const moved = files.map(file => ({ ...file, pdir_key: bareTarget }));
  const removeTime = await timed(() => bare.remove(moved));

  const goal = '2 × bare, no frame over 50 ms';
  const target = `目标 ${delay}`;
  await page.goUp('全部');
  await page.enter(`move ${delay}`, count);
  await page.press('Control+a');
  const move = await page.moveSelected(target, count);
  print(`move ${count}`, goal, { ms: move.seen[0]!.ms, bare: moveTime, longest: longestOf(move) });
  await page.goUp('全部');
  await page.enter(target, count);
  await page.press('Control+a');
  const remove = await page.deleteSelected(count);
  print(`delete ${count}`, goal, { ms: remove.seen[0]!.ms, bare: removeTime, longest: longestOf(remove) });
  await page.goUp('全部');
  await page.row(home).click();
  await page.row(landmark).waitFor();
}

async function readSync({ frame }: FilesPage, { key }: Folder): Promise<void> {
  const times = await frame.evaluate(
    ([channel, key]) =>
      Array.from({ length: 20 }, () => {
        const start = performance.now();
        vdBridge.ipc.invokeSync(channel, key, false);
        return performance.now() - start;
      }),
    [channels.cache.disk.getItemsHead, key] as const,
  );
  print('the first 1000 rows from the host, at once', '12 ms', { ms: median(times) });
}

async function scroll(page: FilesPage, big: Folder, small: Folder): Promise<void> {
  for (const view of ['列表视图', '宫格视图']) {
    const watched: Map<string, Watched[]>[] = [];
    for (const { name, size } of [small, big]) {
      await page.enter(name, size);
      await page.showAs(view);
      watched.push(await page.scroll());
      await page.showAs('列表视图');
      await goHome(page);
    }
    const [few, many] = watched;
    for (const [way, runs] of many!) {
      print(`scroll ${big.size}, ${view}, ${way}: 95 % of frames`, 'none over 50 ms, as with 200 rows', {
        ms: quantile(framesOf(runs), 0.95),
        bare: quantile(framesOf(few!.get(way)!), 0.95),
        longest: longestOf(...runs),
      });
    }
  }
}

async function sortAndSelect(page: FilesPage, { name, size }: Folder): Promise<void> {
  await page.enter(name, size);
  const sort = await page.watch(() => page.sortBy('名称'), await page.otherRows());
  print(`sort ${size} by name`, 'in 1 s, no frame over 50 ms', {
    ...sort.seen[0]!,
    longest: longestOf(sort),
  });
  const select = await page.watch(() => page.press('Control+a'), text(`${size}\u00A0项`));
  print(`select ${size}`, 'no frame over 50 ms', { ...select.seen[0]!, longest: longestOf(select) });
  await page.press('Escape');
  await page.sortBy('修改时间');
  await goHome(page);
}

async function memory(page: FilesPage, { name, size }: Folder): Promise<void> {
  const print = async (when: string) =>
    console.log(`heap of the page ${when}: ${(await page.heap()).toFixed(1)} MiB`);
  await page.enter(name, size);
  await print(`with ${size} items open`);
  await goHome(page);
  await page.row(further).click();
  for (let count = 1; count <= 40; count += 1) {
    await page.row(`${count}`).click();
    await page.row('文件 1.txt').waitFor();
    await page.press('Alt+ArrowLeft');
    await page.row(`${count}`).waitFor();
    if (count === 32 || count === 40) await print(`after ${count} further folders`);
  }
  await goHome(page);
}

async function idle(): Promise<void> {
  const seconds = 10;
  // For some 15 seconds after much work the browser is still busy.
  await wait(20_000);
  const worked = () => processorTime(machine.clientProcesses());
  const before = worked();
  await wait(seconds * 1000);
  console.log(`idle client: ${((worked() - before) / seconds / 10).toFixed(1)} % of a processor`);
}

const machine = await Machine.start();
const cloud = machine.cloudClient();
const bare = new BareDrive(cloud);
try {
  await cloud.signIn(demoAccount);
  const small = await makeFolder(landmark, 200);
  for (let count = 1; count <= 40; count += 1) await cloud.fill(`/${home}/${further}/${count}`, 500);
  let client = await machine.startClient();
  let page = new FilesPage(await client.signIn());
  await page.open();

  for (const delay of isQuick ? [0] : [0, 60]) {
    const folders = await makeFolders(delay);
    const big = folders.find(({ size, hasPicture }) => size === most && !hasPicture)!;
    for (const name of ['move', '目标']) await cloud.fill(`/${name} ${delay}`, name === 'move' ? 1000 : 0);
    await page.press('F5');
    await page.row(home).click();
    await page.row(landmark).waitFor();
    await page.press('F5');
    await page.row(big.name).waitFor();

    printHeads(`${delay} ms of delay in the cloud`);
    await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, times: 1e9, delayMs: delay }]);
    await askService(page);
    await open(page, 'cold', folders, ['40 ms', '2 × bare']);
    await open(page, 'from memory', folders, ['frame 1', 'frame 1']);
    await isSaved(page, big);
    ({ client, page } = await restart(client));
    for (const hasPicture of [false, true]) {
      const part = folders.filter(folder => folder.hasPicture === hasPicture);
      const when = `from the host, ${hasPicture ? 'pictures' : 'no pictures'}`;
      await open(page, when, part, ['frame 1', 'half of the cold time']);
    }
    await rename(page, big);
    await quiet();
    await moveAndDelete(page, delay);
    await quiet();
    if (delay > 0) continue;
    // The cloud has no part in these.
    await readSync(page, folders.find(({ size }) => size === 1000)!);
    await scroll(page, big, small);
    await sortAndSelect(page, big);
    await memory(page, big);
    await idle();
    await page.goUp('全部');
  }
} finally {
  await machine.stop();
}
