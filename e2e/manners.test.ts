import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { NoteClient } from '../cloud/client/NoteClient';
import { SafeBoxClient } from '../cloud/client/SafeBoxClient';
import { manners } from '../cloud/control/manners';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { besideName, dropFiles, rowOf, until } from './client';
import { noteOpened } from './editors';
import { Machine } from './machine';
import { transferPage } from './transferPage';

const { DiskDirFileBatchDeleteEx, DiskDirFileInfoList, DiskFileStarSet } = harbelOrdiskClient;
const { LibBatchMovePicToGroup, LibCreatePicGroup, LibPageListGet } = harbelFileLibClient;

const safePassword = 'open sesame';

let machine: Machine;
let files: CloudFiles;
/** Where the path of what the text editor gets is written down. */
let opened: string;
beforeAll(async () => {
  machine = await Machine.start();
  opened = noteOpened(machine, 'text/plain');
  files = await CloudFiles.of(machine.cloudClient());
  const { cloud } = files;
  // Of each thing there is more than a page.
  const fill = async (path: string, count: number, ending: string) => {
    const dir_key = await cloud.fill(path, count, { ending });
    return (await cloud.call(DiskDirFileInfoList, { dir_key, load_type: 1, count: 100 })).FileItem_items;
  };
  await fill('/长清单', 620, 'py');
  const starred = await fill('/歌', 110, 'mp3');
  await cloud.call(DiskFileStarSet, { file: starred, add_star: true, to_modify_mtime: false });
  await cloud.control('POST', 'group', { name: '合唱团', path: '/歌' });
  await cloud.call(DiskDirFileBatchDeleteEx, { dir_list: [], file_list: await fill('/旧', 60, 'md') });
  for (const path of ['/文档', ...Array(20).fill('/歌')]) await cloud.control('POST', 'share', { path });
  await cloud.control('POST', 'photos', { path: '/相机', photos: 150, years: 2 });
  const loose = { lib_id: 2, sort_type: 3, group_id: 0, offset: 0, count: 200 };
  const { FileItem_items: photos } = await cloud.call(LibPageListGet, loose);
  const { group_id } = await cloud.call(LibCreatePicGroup, { group_name: '旅行' });
  const older = { src_group_id: 0, dst_group_id: group_id, items: photos.slice(40) };
  await cloud.call(LibBatchMovePicToGroup, older);
  const notes = new NoteClient(cloud);
  for (let made = 0; made < 21; made += 1) await notes.add('<p>text</p>', { title: `第 ${made} 篇` });
  await new SafeBoxClient(cloud).setUp(safePassword);
  await cloud.fill('/', 110, { safe_box: true });
});
afterAll(() => machine?.stop());

interface Room {
  path: string;
  /** What leads on from the page of this path. */
  press?: string[];
  password?: string;
  /** Stands at the end of what there is. */
  last: string;
  /** All rows and the head above them. */
  rows?: number;
}

const rooms: Room[] = [
  { path: '/', last: '2025-08-15.md' },
  { path: '/files/recent', last: '2025-08-15.md' },
  { path: '/files/all', press: ['长清单'], last: '文件 620.py', rows: 621 },
  { path: '/files/all', press: ['文件 620.py'], last: 'Harbel' },
  { path: '/files/all', press: ['全部', '图书角资料.zip', '图书角资料'], last: '说明.txt', rows: 4 },
  { path: '/files/all', press: ['全部', '音乐'], last: '潮声小调.mp3' },
  { path: '/files/favorite', last: '文件 100.mp3' },
  { path: '/files/share', last: '文档' },
  { path: '/files/share-dir', press: ['合唱团'], last: '共 110 项', rows: 111 },
  { path: '/files/recycle', last: '已经到底了', rows: 61 },
  { path: '/album', last: '2024-11-03' },
  { path: '/album', press: ['相册', '旅行'], last: '2024-11-03' },
  { path: '/files/note', last: '第 0 篇' },
  { path: '/safe-box', password: safePassword, last: '文件 110.txt', rows: 111 },
  { path: '/search?q=mp3', last: '潮声小调.mp3' },
];

const scrollDown = (page: Frame) =>
  page.evaluate(() => {
    for (const element of document.querySelectorAll('*')) element.scrollTop = element.scrollHeight;
  });

async function calls(): Promise<number> {
  const counts = (await files.cloud.control('GET', 'calls')) as Record<string, number>;
  return Object.values(counts).reduce((sum, count) => sum + count, 0);
}

/** Nothing is asked for while nobody does anything. */
const isQuiet = async () => {
  const before = await calls();
  await wait(300);
  return (await calls()) === before;
};

async function visit(page: Frame, { path: place, press = [], password, last, rows }: Room): Promise<void> {
  await page.evaluate(`location.hash = ${JSON.stringify(place)}`);
  if (password) {
    await page.getByPlaceholder('请输入保险箱密码').fill(password);
    await page.page().keyboard.press('Enter');
  }
  const shown = (text: string) => page.getByText(text, { exact: true }).filter({ visible: true }).first();
  for (const text of press) await shown(text).click();
  const list = page.locator('[aria-rowcount]:visible').first();
  const seen = async () => {
    await scrollDown(page);
    const isAtEnd = await shown(last).isVisible();
    return { place, press, isAtEnd, rows: rows && Number(await list.getAttribute('aria-rowcount')) };
  };
  await expect.poll(seen).toEqual({ place, press, isAtEnd: true, rows });
  await until(isQuiet);
  const text = await page.locator('body').innerText();
  expect(/.*(失败|有误|异常|无法).*/.exec(text)?.[0]).toBeUndefined();
  await page.page().keyboard.press('Escape');
}

const textOf = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : '');

/** Uploads a file, downloads it, edits it in a program of this machine, and downloads what somebody shares. */
async function moveFiles(page: Frame, name: string): Promise<void> {
  const downloads = path.join(machine.env.HOME!, 'Downloads');
  const acceptPlace = async () => {
    await page.getByRole('dialog', { name: '下载到' }).waitFor();
    await page.page().keyboard.press('Enter');
  };
  const file = `${name}.txt`;
  writeFileSync(path.join(machine.folder, file), name);
  await dropFiles(page, [path.join(machine.folder, file)]);
  const sent = await until(() => files.find(file));
  await rowOf(page, file).click(besideName);
  await page.page().keyboard.press('Control+d');
  await acceptPlace();
  await expect.poll(() => textOf(path.join(downloads, file))).toBe(name);

  await rowOf(page, file).dblclick(besideName);
  await expect.poll(() => textOf(opened)).toContain(file);
  writeFileSync(textOf(opened).trim(), 'edited');

  await files.cloud.fill(`/${name}`, 2);
  const { share_key } = (await files.cloud.control('POST', 'share', { path: `/${name}` })) as Shared;
  machine.runClient([`harbel://download?share_key=${share_key}`]);
  await acceptPlace();
  await transferPage(page).open('完成');
  await transferPage(page).finishes(name);
  expect(textOf(path.join(downloads, name, '文件 2.txt'))).toBe('Harbel\n');
  await expect.poll(async () => String(await files.contentOf(sent))).toBe('edited');
}

interface Shared {
  share_key: string;
}

test.each(Object.keys(manners))(
  'files travel and all rooms show what they have where the service speaks in the manner "%s"',
  async name => {
    await files.cloud.control('PUT', 'manner', { name });
    await machine.forgetClient();
    const page = await (await machine.startClient()).signIn();
    await moveFiles(page, name);
    for (const room of rooms) await visit(page, room);
  },
);
