import { strToU8, zipSync } from 'fflate';
import type { Frame, Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SafeBoxClient } from '../cloud/client/SafeBoxClient';
import { uploadFile } from '../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { besideName, demoAccount } from './client';
import { Machine } from './machine';

const { DiskDirFileBatchDeleteEx, DiskDirFileInfoList, DiskFileStarSet } = harbelOrdiskClient;

const safePassword = 'open sesame';

let machine: Machine;
let page: Frame;
/** The main page's address, without the place in it. */
let pages: string;
beforeAll(async () => {
  machine = await Machine.start();
  const cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  const fill = async (path: string) => {
    const dir_key = await cloud.fill(path, 6, { ending: 'list.py' });
    const { FileItem_items } = await cloud.call(DiskDirFileInfoList, { dir_key, load_type: 1 });
    return FileItem_items;
  };
  await cloud.call(DiskFileStarSet, { file: await fill('/清单'), add_star: true, to_modify_mtime: false });
  await cloud.control('POST', 'group', { name: '合唱团', path: '/清单' });
  await cloud.call(DiskDirFileBatchDeleteEx, { dir_list: [], file_list: await fill('/旧清单') });
  const folders = [1, 2, 3, 4, 5, 6].map(number => [`${number}/a.txt`, strToU8('a')]);
  const content = zipSync(Object.fromEntries(folders));
  await uploadFile(cloud, { folder: await cloud.fill('/包'), name: '清单.zip', content });
  await new SafeBoxClient(cloud).setUp(safePassword);
  await cloud.fill('/', 0, { folders: 6, safe_box: true });
  page = await (await machine.startClient()).signIn();
  pages = page.url().split('#')[0]!;
});
afterAll(() => machine?.stop());

/** A folder, in the place of the one that held it. */
const pathTo = (name: string) => page.getByRole('navigation').getByText(name, { exact: true });

const press = (keys: string) => page.page().keyboard.press(keys);
const row = (place: number) => page.locator('[data-row-id]').nth(place);
const box = (place: number) => row(place).getByRole('checkbox');
const menu = () => page.getByRole('menu');
const closeMenu = async () => {
  await press('Escape');
  await menu().waitFor({ state: 'detached' });
};
const dialogOf = (name: string) => page.getByRole('dialog', { name });
/** The places of the rows or cards that are selected. */
const selected = () =>
  page.$$eval('[data-row-id]', rows =>
    rows.flatMap((row, place) => (row.getAttribute('aria-selected') === 'true' ? [place] : [])),
  );
const expectSelected = (...places: number[]) => expect.poll(selected).toEqual(places);

/** The places of those that are drawn again meanwhile. React keeps the properties of all others as they are. */
async function drawnAgain(act: () => Promise<unknown>): Promise<number[]> {
  const before = await page.evaluateHandle(readProperties);
  await act();
  const after = await page.evaluateHandle(readProperties);
  return page.evaluate(
    ([before, after]) =>
      after.flatMap((now, place) => (now.every(each => before[place]!.includes(each)) ? [] : [place])),
    [before, after] as const,
  );
}
/** Runs in the page. Of each row there is what was drawn last, and what was drawn before. */
const readProperties = () =>
  [...document.querySelectorAll('[data-row-id]')].map(row => {
    const [, drawn] = Object.entries(row).find(([key]) => key.startsWith('__reactFiber$'))!;
    return [drawn.return, drawn.return.alternate ?? drawn.return].map(({ memoizedProps }) => memoizedProps);
  });

interface List {
  list: string;
  path: string;
  /** What leads there from the page of this path. */
  names?: string[];
  password?: string;
  hasCards?: boolean;
  /** What a row opens. */
  opened?: (name: string) => Locator;
}

test.each<List>([
  { list: 'a folder', path: '/files/all', names: ['清单'], hasCards: true },
  { list: 'a share group', path: '/files/share-dir', names: ['合唱团'], hasCards: true },
  { list: 'the favourites', path: '/files/favorite', hasCards: true },
  {
    list: 'an archive',
    path: '/files/all',
    names: ['包', '清单.zip'],
    hasCards: true,
    opened: pathTo,
  },
  { list: 'the safe box', path: '/safe-box', password: safePassword, hasCards: true, opened: pathTo },
  { list: 'the search results', path: '/search?q=list.py' },
  {
    list: 'the recycle bin',
    path: '/files/recycle',
    opened: name => page.getByRole('alertdialog', { name }),
  },
])(
  'keys, clicks, ranges and menus do the same in $list',
  async ({ list, path, names = [], password, hasCards, opened = dialogOf }) => {
    await page.goto(`${pages}?${list}#${path}`);
    if (password) {
      await page.getByRole('textbox').fill(password);
      await press('Enter');
    }
    for (const name of names) await page.locator('[data-row-name]').getByText(name, { exact: true }).click();
    await row(5).waitFor();

    await row(1).click(besideName);
    await row(3).click({ ...besideName, modifiers: ['Shift'] });
    await expectSelected(1, 2, 3);
    await box(2).click();
    await expectSelected(1, 3);
    expect(await drawnAgain(() => row(4).click(besideName))).toEqual([1, 3, 4]);
    await press('Shift+ArrowUp');
    await expectSelected(3, 4);

    await row(3).click({ ...besideName, button: 'right' });
    await menu().waitFor();
    await closeMenu();
    await expectSelected(3, 4);
    await row(0).click({ ...besideName, button: 'right' });
    await menu().waitFor();
    await closeMenu();
    await expectSelected(0);
    await page.locator('.list-body').click({ button: 'right', position: { x: 6, y: 80 } });
    await menu().getByText('刷新').waitFor();
    await closeMenu();
    await expectSelected();

    if (hasCards) {
      await page.getByRole('radio', { name: '宫格视图' }).click();
      await box(1).click();
      expect(await drawnAgain(() => box(3).click())).toEqual([3]);
      await row(5).click({ position: { x: 8, y: 8 }, modifiers: ['Shift'] });
      await expectSelected(1, 3, 4, 5);
      await page.getByRole('radio', { name: '列表视图' }).click();
    }

    await press('Control+a');
    await expect.poll(async () => (await selected()).length).toBeGreaterThan(5);
    await press('Escape');
    await expectSelected();
    await press('Control+End');
    await press('Control+Home');
    // The key is about the row with the ring, which shows a moment after the first key.
    await page.locator('html:not([data-pointer])').waitFor();
    await press('Delete');
    await expectSelected(0);
    await press('Escape');
    const name = await row(0).locator('[data-row-name]').textContent();
    await press('Enter');
    await opened(name!).waitFor();
  },
);
