import { createHash, hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { toMagnetURI, toTorrentFile } from 'parse-torrent';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOdOfflineDownloadClient as offline } from '../common/wire/harbelOdOfflineDownloadClient';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { SafeBoxClient } from './client/SafeBoxClient';
import { runCloud } from './runCloud';
import { startTestCloud, type TestCloud } from './testCloud';

/** A web site with links, torrents and what they are made of. */
const contents = new Map<string, Buffer>();
const ranges: (string | undefined)[] = [];
let endless = 0;
const site = createServer(answer);
let address: string;
let cloud: TestCloud;

beforeAll(async () => {
  cloud = await startTestCloud();
  await once(site.listen(0, '127.0.0.1'), 'listening');
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
});
afterAll(() => {
  site.closeAllConnections();
  site.close();
  cloud.stop();
});

function answer({ url = '', headers: { range } }: IncomingMessage, response: ServerResponse): void {
  ranges.push(range);
  const content = contents.get(url);
  if (url === '/moved') {
    response.writeHead(302, { location: '/files/%E6%8A%A5%E5%91%8A.txt' }).end();
  } else if (url === '/endless') {
    endless++;
    const timer = setInterval(() => response.write(randomBytes(1000)), 5);
    response.once('close', () => {
      endless--;
      clearInterval(timer);
    });
  } else if (!content) {
    response.writeHead(404).end();
  } else if (url === '/stuck' && !range) {
    response
      .writeHead(200, { etag: '"1"', 'content-length': content.length })
      .write(content.subarray(0, 5000));
  } else {
    const [, from = 0, to = content.length] = /^bytes=(\d+)-(\d+)?$/.exec(range ?? '') ?? [];
    if (url === '/named') response.setHeader('content-disposition', "attachment; filename*=UTF-8''a%3Fb.txt");
    response.writeHead(range ? 206 : 200).end(content.subarray(Number(from), Number(to) + 1));
  }
}

const shaOf = (content: Uint8Array) => hash('sha1', content);

/** Puts a new content on the site. */
function serve(path: string, size: number): Buffer {
  const content = randomBytes(size);
  contents.set(path, content);
  return content;
}

const tasksOf = async (user: CloudClient) => (await user.call(offline.OdGetTaskList, {})).task_list;

/** The tasks when none is under way any more, the newest first. */
async function ended(user: CloudClient) {
  const isOver = async () => (await tasksOf(user)).every(task => task.task_status || task.retcode);
  await expect.poll(isOver).toBe(true);
  return tasksOf(user);
}

/** All files below a folder with their SHA-1. */
async function filesIn(user: CloudClient, dir_key: string, above = ''): Promise<Record<string, string>> {
  const { DirItem_items: dirs, FileItem_items: files } = await user.call(drive.DiskDirFileInfoList, {
    dir_key,
    load_type: 1,
  });
  const below = await Promise.all(dirs.map(dir => filesIn(user, dir.dir_key, `${above}${dir.dir_name}/`)));
  return Object.assign({}, ...below, ...files.map(file => ({ [above + file.filename]: file.file_sha })));
}

test('links become files, or say why not', async () => {
  const user = await cloud.user();
  const paths = ['/files/%E6%8A%A5%E5%91%8A.txt', '/named', '/a/x.txt', '/b/x.txt'];
  const [moved, named, x, other] = paths.map(path => shaOf(serve(path, 1000)));
  const add = (...lines: string[]) => user.call(offline.OdAddUrlTask, { url: lines.join('\r\n') });
  const links = ['/moved', '/named', '/a/x.txt', '/gone'].map(path => address + path);
  const { task_id, is_magnet_url } = await add(...links, 'ftp://127.0.0.1/a.zip', 'http://127.0.0.1:1/');

  const tasks = (await ended(user)).reverse();
  expect(tasks[0]).toMatchObject({
    task_id,
    task_name: '报告.txt',
    task_size: 1000,
    current_size: 1000,
    dir_path: '离线下载',
  });
  const reasons = ['', '', '', '链接已失效', '暂不支持该链接', '链接已失效'];
  expect(tasks.map(task => task.retmsg)).toEqual(reasons);
  expect(is_magnet_url).toBe(false);

  await add(`${address}/b/x.txt`);
  serve('/gone', 10);
  await user.call(offline.OdContinueTask, { sub_task_list: [tasks[3]!.task_id] });
  await ended(user);
  expect(await filesIn(user, user.main)).toEqual({
    '离线下载/报告.txt': moved,
    '离线下载/a_b.txt': named,
    '离线下载/x.txt': x,
    '离线下载/x(1).txt': other,
    '离线下载/gone': shaOf(contents.get('/gone')!),
  });
});

test('a file that has moved into the safe box is no longer named among the links', async () => {
  const user = await cloud.user();
  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(user).setUp('open sesame');
  serve('/diary.txt', 10);
  await user.call(offline.OdAddUrlTask, { url: `${address}/diary.txt` });
  const [task] = await ended(user);
  await box.moveIn([task!.file_id]);
  expect(await tasksOf(user)).toMatchObject([{ task_name: 'di***ry.txt' }]);
});

/** A torrent of three files. Its first seed has something else. */
function makeTorrent() {
  const paths = ['a.txt', 'sub/b.txt', 'sub/c 1.txt'];
  const files = paths.map((path, at) => serve(`/seed/dir/${path.replace(' ', '%20')}`, 3000 + at));
  for (const path of ['a.txt', 'sub/b.txt']) serve(`/bad/dir/${path}`, 3500);
  const all = Buffer.concat(files);
  const pieces = [0, 4096, 8192].map(at =>
    createHash('sha1')
      .update(all.subarray(at, at + 4096))
      .digest(),
  );
  const info = {
    name: 'dir',
    'piece length': 4096,
    pieces: Buffer.concat(pieces),
    files: paths.map((path, at) => ({ length: files[at]!.length, path: path.split('/') })),
  };
  const torrent = (...seeds: string[]) =>
    Buffer.from(toTorrentFile({ info, urlList: seeds.map(seed => address + seed) } as never));
  return { torrent, shas: files.map(shaOf) };
}

test('of a torrent and a magnet link come the chosen files, each piece checked', async () => {
  const user = await cloud.user();
  const { torrent, shas } = makeTorrent();
  const show = (file: Buffer) =>
    user.call(offline.OdAddBtTorrentFile, { torrent_name: 'x', torrent_data: file.toString('hex') });
  const shown = await show(torrent('/bad/', '/seed/'));
  expect(shown).toMatchObject({ has_dir: true, dir_name: 'dir' });
  expect(shown.file_list[2]).toEqual({
    torrent_index: 2,
    filename: 'c 1.txt',
    filesize: 3002,
    file_path: 'dir/sub/c 1.txt',
  });

  const folder = await createFolder(user, user.main, '片');
  const take = (torrent_hex: string, ...files: number[]) =>
    user.call(offline.OdAddBtTask, {
      torrent_hex,
      is_default_dir: false,
      ppdir_key: user.main,
      pdir_key: folder,
      dir_name: 'dir',
      file_list: files.map(file => shown.file_list[file]!),
    });
  await take(shown.torrent_hex, 0, 2);
  expect(await ended(user)).toMatchObject([
    { task_name: 'dir', task_size: 6002, current_size: 6002, retmsg: '' },
  ]);

  contents.set('/x.torrent', torrent());
  const magnet = { infoHash: shown.torrent_hex, xs: `${address}/x.torrent`, urlList: [`${address}/seed`] };
  const parsed = await user.call(offline.OdAddUrlTask, { url: toMagnetURI(magnet) });
  expect(parsed).toEqual({ is_magnet_url: true, ...shown });
  await take(shown.torrent_hex, 1);
  await ended(user);
  const files = {
    '片/dir/a.txt': shas[0],
    '片/dir/sub/c 1.txt': shas[2],
    '片/dir(1)/sub/b.txt': shas[1],
  };
  expect(await filesIn(user, user.main)).toEqual(files);

  await show(torrent('/bad/'));
  await take(shown.torrent_hex, 0);
  expect((await ended(user))[0]).toMatchObject({ retmsg: '文件校验失败' });
  expect(await filesIn(user, user.main)).toEqual(files);

  await expect(show(Buffer.from('no torrent'))).rejects.toMatchObject({ code: 25300 });
  await expect(take('0'.repeat(40), 0)).rejects.toMatchObject({ code: 25300 });
  await expect(take(shown.torrent_hex)).rejects.toMatchObject({ code: 25300 });
});

test('a link without an end stops when its task is removed, or the drive is full', async () => {
  const user = await cloud.user();
  const add = () => user.call(offline.OdAddUrlTask, { url: `${address}/endless` });
  const { task_id = '' } = await add();
  await expect.poll(async () => (await tasksOf(user))[0]!.current_size).toBeGreaterThan(5000);
  await user.call(offline.OdDelTaskItem, { task_id: [task_id] });
  expect(await tasksOf(user)).toEqual([]);
  expect(readdirSync(path.join(cloud.folder, 'offline'))).not.toContain(task_id);
  await expect.poll(() => endless).toBe(0);

  await user.control('PATCH', `accounts/${user.cookies.get('uid')}`, { total_space: 20_000 });
  await add();
  expect(await ended(user)).toMatchObject([{ retcode: 1053 }]);
  expect(await filesIn(user, user.main)).toEqual({});
});

test('a new start of the cloud goes on where the last one ended', async () => {
  const content = serve('/stuck', 10_000);
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-cloud-'));
  const first = await runCloud({ folder, port: 0, log() {} });
  const user = new CloudClient(first.port);
  await user.signIn('new');
  await user.call(offline.OdAddUrlTask, { url: `${address}/stuck` });
  const { task_id } = (await tasksOf(user))[0]!;
  // The task counts bytes a moment before they lie on the disk.
  const draft = path.join(folder, 'offline', String(task_id), '0');
  await expect.poll(() => statSync(draft, { throwIfNoEntry: false })?.size).toBe(5000);
  first.stop();

  const second = await runCloud({ folder, port: 0, log() {} });
  const [task] = await ended(user);
  expect(ranges.at(-1)).toBe('bytes=5000-');
  const { main_dir_key } = await user.call(drive.DiskUserInfoGet, {});
  expect(task).toMatchObject({ task_status: 1, current_size: 10_000 });
  expect(await filesIn(user, main_dir_key)).toEqual({ '离线下载/stuck': shaOf(content) });
  second.stop();
  rmSync(folder, { recursive: true });
});
