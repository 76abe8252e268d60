// Gives each room of the client answers with one wrong field at a time, and sees that the room is drawn or says why not,
// and that nothing wrong is stored:
//   npm run answers -- --room=/album
// Needs a built client (npm run build). Without a room it tries all of them, which takes some minutes.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import Database from 'better-sqlite3';
import { uploadFile } from '../cloud/client/uploadFile';
import { answerFields } from '../common/wire/answerFields';
import type { Command } from '../common/wire/command';
import { harbelFileLibClient as library } from '../common/wire/harbelFileLibClient';
import { harbelFileSearch } from '../common/wire/harbelFileSearch';
import { harbelOdOfflineDownloadClient as offline } from '../common/wire/harbelOdOfflineDownloadClient';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelRecentFeedClient } from '../common/wire/harbelRecentFeedClient';
import { harbelShare } from '../common/wire/harbelShare';
import { harbelShareDir } from '../common/wire/harbelShareDir';
import { demoAccount } from '../e2e/client';
import { Machine } from '../e2e/machine';

const { values: options } = parseArgs({ options: { room: { type: 'string' } } });

/** In the stores they can only stand when somebody took them for something else. */
const strange = { number: 815_471_143, text: 'of another kind' };
const kinds = [null, strange.number, strange.text, []];

const machine = await Machine.start();
const cloud = machine.cloudClient();
await cloud.signIn(demoAccount);
const { main_dir_key } = await cloud.call(drive.DiskUserInfoGet, {});

/** Something for every room. */
async function fillRooms(): Promise<void> {
  await cloud.fill('/答案', 3);
  const pictures = await cloud.fill('/答案/图', 3, { ending: 'jpg' });
  const listed = await cloud.call(drive.DiskDirFileInfoList, { dir_key: pictures, load_type: 1, count: 9 });
  const [gone, ...others] = listed.FileItem_items.map(file => ({ ...file, ppdir_key: '' }));
  await cloud.call(drive.DiskDirFileBatchDeleteEx, { dir_list: [], file_list: [gone!] });
  await cloud.call(drive.DiskFileStarSet, { file: others, add_star: true, to_modify_mtime: false });
  await cloud.call(library.LibCreatePicGroup, { group_name: '相册' });
  await cloud.control('POST', 'share', { uid: demoAccount, path: '/答案' });
  await cloud.call(offline.OdAddUrlTask, { url: 'http://127.0.0.1:1/a.bin' });
  await cloud.control('POST', 'group', { uid: demoAccount, name: '合唱团', path: '/答案' });
  const content = readFileSync(new URL(`../cloud/seed/kinds/${archive}`, import.meta.url));
  await uploadFile(cloud, { folder: main_dir_key, name: archive, content });
}

const archive = '旧电脑.zip';

interface Room {
  path: string;
  /** What is asked for there, and a good answer. */
  match: { name: string } | { path: string };
  answer: object;
  /** What is pressed there, for want of an address. */
  press?: string[];
  /** The page asks for it only when it begins. */
  isOfStart?: true;
}

const answerTo = async (command: Command, data: object) => ({
  match: { name: command.name },
  answer: await cloud.call(command, data),
});

await fillRooms();
const group = (await cloud.call(harbelShareDir.ShareDirDirList, { load_type: 0 })).dir_list[0]!.dir_item;
const firstPage = { sort_type: 1, is_desc_order: true, count: 100, local_version: '' };
const rooms: Room[] = [
  {
    path: '/',
    ...(await answerTo(harbelRecentFeedClient.GetRecentFeedDayList, { local_version: '', load_type: 1 })),
  },
  {
    path: '/files/all',
    ...(await answerTo(drive.DiskDirFileInfoList, { dir_key: main_dir_key, load_type: 1, count: 500 })),
  },
  {
    path: '/files/favorite',
    ...(await answerTo(library.LibInfoListGet, { ...firstPage, lib_id: 101, load_type: 0, group_id: 0 })),
  },
  {
    path: '/files/share',
    ...(await answerTo(harbelShare.HarbelShareList, { offset: 0, size: 50, order: 0 })),
  },
  { path: '/files/share-dir', ...(await answerTo(harbelShareDir.ShareDirDirList, { load_type: 0 })) },
  {
    path: '/files/recycle',
    ...(await answerTo(drive.DiskRecycleList, { start: 0, count: 50, sort_field: 2, reverse_order: false })),
  },
  {
    path: '/album',
    ...(await answerTo(library.LibPageListGet, {
      lib_id: 2,
      offset: 0,
      count: 100,
      sort_type: 3,
      group_id: 0,
    })),
  },
  { path: '/album', press: ['相册'], ...(await answerTo(library.LibGetPicGroup, {})) },
  {
    path: '/files/all',
    press: ['全部', '图片'],
    ...(await answerTo(library.LibNewPageListGet, { ...firstPage, lib_id: 2 })),
  },
  {
    path: '/files/share-dir',
    press: ['合唱团'],
    ...(await answerTo(harbelShareDir.ShareDirAllList, {
      disk_dir_batch_list_msg_req: {
        pdir_key: group.pdir_key,
        dir_list: [{ dir_key: group.dir_key, get_type: 0, start: 0, count: 100, sort_field: 2 }],
      },
      owner: { share_root_dir_uin: group.ext_info.owner_uin, share_root_dir_key: group.dir_key },
    })),
  },
  {
    path: '/files/all',
    press: ['全部', archive],
    match: { path: '/api/v3/decompress/list' },
    answer: { files: [{ name: 'a', is_dir: false, length: 1 }] },
  },
  { path: '/transfer', press: ['下载 (1)'], ...(await answerTo(offline.OdGetTaskList, {})) },
  {
    path: '/search?q=图',
    ...(await answerTo(harbelFileSearch.FileSearchbyKeyWord, {
      key_word: '图',
      local_context: '',
      type: 0,
      suffix: 0,
      count: 50,
    })),
  },
  { path: '/files/recent', ...(await answerTo(drive.DiskUserInfoGet, {})), isOfStart: true },
];

function namesIn(value: unknown, found = new Set<string>()): Set<string> {
  if (typeof value !== 'object' || value === null) return found;
  for (const [name, inner] of Object.entries(value)) {
    if (!Array.isArray(value)) found.add(name);
    namesIn(inner, found);
  }
  return found;
}

const isRightKind = (name: string, value: unknown) => {
  const kind = (answerFields as Record<string, string>)[name] ?? '';
  return (
    kind.startsWith('id') || kind.replace('!', '') === (typeof value === 'string' ? 'text' : typeof value)
  );
};

const client = await machine.startClient();
const page = await client.signIn();
const open = (to: string) => page.evaluate(`location.hash = ${JSON.stringify(to)}`);

async function callsOf(name: string): Promise<number> {
  const calls = (await cloud.control('GET', 'calls')) as Record<string, number>;
  return Object.entries(calls).find(([command]) => command.endsWith(`/${name}`))?.[1] ?? 0;
}

/** Has the room ask the service anew. */
async function enter({ path: room, match, press = [], isOfStart }: Room): Promise<void> {
  // Only commands are counted.
  const command = 'name' in match ? match.name : undefined;
  const before = command && (await callsOf(command));
  await open('/feed');
  await open(room);
  if (isOfStart) await page.evaluate(() => location.reload());
  for (const text of press) {
    const place = page.getByText(text, { exact: true }).filter({ visible: true }).first();
    // It is missing while the answer can't be shown.
    await place.click({ timeout: 2000 }).catch(() => {});
  }
  for (let tries = 0; command && tries < 100 && (await callsOf(command)) === before; tries += 1) {
    if (tries === 5) await page.page().keyboard.press('F5');
    await wait(50);
  }
  await wait(150);
}

const programTexts = /页面显示失败|Cannot read|is not |undefined|\bnull\b|NaN|\[object|Error\b/;

async function findFault(): Promise<string | undefined> {
  const sideBar = page.getByText('传输', { exact: true }).first();
  const hasSideBar = await sideBar.waitFor().then(
    () => true,
    () => false,
  );
  const text = await page.locator('body').innerText();
  return hasSideBar ? programTexts.exec(text)?.[0] : `no side bar, but "${text}"`;
}

const findings: string[] = [];
const say = (finding: string) => {
  findings.push(finding);
  console.log(`FOUND  ${finding}`);
};

/** Where the client keeps what it knows. */
function findInStores(when: string): void {
  const marks = Object.values(strange).map(String);
  for (const name of readdirSync(machine.userData).filter(name => /\.db(-wal)?$/.test(name))) {
    const content = readFileSync(path.join(machine.userData, name));
    for (const mark of marks) if (content.includes(mark)) say(`${when}: "${mark}" is stored in ${name}`);
  }
  const db = new Database(path.join(machine.userData, 'disk.db'), { readonly: true });
  const wrong = db
    .prepare("SELECT count(*) FROM disk_items WHERE key = '' OR typeof(size) <> 'integer'")
    .pluck();
  if (wrong.get()) say(`${when}: ${wrong.get()} items without a key or a size are stored in disk.db`);
  db.close();
}

for (const room of rooms.filter(({ path }) => path === (options.room ?? path))) {
  const { match } = room;
  const names = [...namesIn(room.answer)];
  const asked = Object.values(match)[0];
  console.log(`${room.path} ${asked}: ${names.length} fields`);
  for (const name of names) {
    for (const kind of kinds) {
      // What is of the right kind may be stored.
      const value = isRightKind(name, kind) ? (typeof kind === 'string' ? 'a' : 7) : kind;
      await cloud.control('PUT', 'faults', [{ match, fields: { [name]: value } }]);
      await enter(room);
      const fault = await findFault();
      if (fault) say(`${room.path} with ${asked}'s ${name} = ${JSON.stringify(value)}: ${fault}`);
    }
  }
  await cloud.control('PUT', 'faults', []);
  await enter(room);
  findInStores(room.path);
}
await client.quit();
findInStores('after the end');
await machine.stop();
console.log(findings.length ? `${findings.length} found` : 'Nothing found');
process.exit(findings.length ? 1 : 0);
