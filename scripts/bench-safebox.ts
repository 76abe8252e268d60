// How fast the safe box opens and scrolls, beside what the web API alone costs. Needs a built client: npm run build.
import { SafeBoxClient } from '../cloud/client/SafeBoxClient';
import { harbelSafeBox } from '../common/wire/harbelSafeBox';
import { demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';
import { FilesPage } from './drive/FilesPage';
import { longestOf, median, print, printHeads } from './drive/figures';
import { look, type Watched } from './drive/frameWatch';

const password = 'open sesame';
const size = 5000;
const runs = 5;

/** The same requests as the client sends, and how long they take. */
async function openBare(): Promise<number> {
  const start = performance.now();
  const safe_key = await box.keyOf(password);
  const { safe_token } = await cloud.call(harbelSafeBox.SafeBoxPasswordVerify, { safe_key });
  box.token = safe_token!;
  await box.list();
  return performance.now() - start;
}

async function unlock(page: FilesPage): Promise<Watched> {
  await page.frame.getByPlaceholder('请输入保险箱密码').fill(password);
  const watched = await page.watch(() => page.press('Enter'), look(showsRows));
  await page.row('文件 1.txt').waitFor();
  return watched;
}

/** With the wheel, faster than anybody reads; the pages come meanwhile. */
async function scrollToEnd(page: FilesPage): Promise<Watched> {
  const list = (await page.frame.locator('.list-body').boundingBox())!;
  const { mouse } = page.frame.page();
  await mouse.move(list.x + 300, list.y + 200);
  let isOver = false;
  const turn = async () => {
    while (!isOver) await mouse.wheel(0, 2000);
  };
  const watched = page.watch(async () => void turn(), look(isAtEndOf, size));
  return watched.finally(() => {
    isOver = true;
  });
}

// These run in the page.
const showsRows = () => document.querySelector('[data-row-id]') !== null;
const isAtEndOf = (count: number) => {
  const list = document.querySelector('.list-body')!;
  const row = list.querySelector<HTMLElement>('[data-row-id]')!;
  const { scrollTop, clientHeight, scrollHeight } = list;
  return scrollHeight >= count * row.offsetHeight && scrollTop + clientHeight > scrollHeight - 100;
};

const machine = await Machine.start();
const cloud = machine.cloudClient();
const box = new SafeBoxClient(cloud);
try {
  await cloud.signIn(demoAccount);
  await box.setUp(password);
  await cloud.fill('/', size, { safe_box: true });
  const page = new FilesPage(await (await machine.startClient()).signIn());
  await page.frame.evaluate(() => location.assign('#/safe-box'));

  for (const delay of [0, 60]) {
    printHeads(`${delay} ms of delay in the cloud`);
    await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, times: 1e9, delayMs: delay }]);
    const bare: number[] = [];
    const watched: Watched[] = [];
    for (let run = 1; run <= runs; run += 1) {
      bare.push(await openBare());
      watched.push(await unlock(page));
      if (run < runs) await page.frame.getByRole('button', { name: '上锁' }).click();
    }
    print(`unlock a box of ${size}: first rows`, '1.5 × bare', {
      ms: median(watched.map(({ seen }) => seen[0]!.ms)),
      bare: median(bare),
    });
    const scrolled = await scrollToEnd(page);
    print(`scroll to its end`, 'no frame over 50 ms', {
      ms: scrolled.seen[0]!.ms,
      longest: longestOf(scrolled),
    });
    await page.frame.getByRole('button', { name: '上锁' }).click();
  }
} finally {
  await machine.stop();
}
