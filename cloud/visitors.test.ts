import { hash } from 'node:crypto';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { request } from 'node:http';
import path from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { harbelClipBoard } from '../common/wire/harbelClipBoard';
import { harbelFileInboxClient } from '../common/wire/harbelFileInboxClient';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { harbelShare } from '../common/wire/harbelShare';
import { hasSmallDisk, SmallDisk } from '../e2e/SmallDisk';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { NoteClient } from './client/NoteClient';
import { uploadFile } from './client/uploadFile';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const day = 24 * 60 * 60;

/**
 * A's folder "outer" holds "secret.txt" and the folder "given", which holds "told.txt". What C does, who has no account,
 * and B, who has one, begins with a link to "given" or one that collects files there.
 */
async function scene() {
  const a = await cloud.user();
  const outer = await createFolder(a, a.main, 'outer');
  const given = await createFolder(a, outer, 'given');
  const put = async (place: string, name: string, content = name) =>
    (await uploadFile(a, { folder: place, name, content: Buffer.from(content), replaces: true })).file_id;
  const secret = await put(outer, 'secret.txt');
  const told = await put(given, 'told.txt');
  const share = async (code = '', expired_time = 0) => {
    const { share_key } = await a.call(harbelShare.HarbelShareAddV2, {
      file_list: [],
      dir_list: [{ pdir_key: outer, dir_key: given }],
      note_list: [],
      share_type: 0,
      share_name: 'given',
      harbel_share_auth_info: { expired_time, pass_word: code },
    });
    return share_key;
  };
  const cancel = (user: CloudClient, key: string) =>
    user.call(harbelShare.HarbelShareDelete, { share_key_list: [key] });
  const collect = async () => {
    const dir_item = { ppdir_key: a.main, pdir_key: outer, dir_key: given };
    return (await a.call(harbelFileInboxClient.HarbelInboxAdd, { dir_item })).inbox_key;
  };
  const names = async () => {
    const { FileItem_items } = await a.call(harbelOrdiskClient.DiskDirFileInfoList, {
      dir_key: given,
      load_type: 1,
    });
    return FileItem_items.map(({ filename }) => filename).sort();
  };
  const ahead = (days: number) => a.control('PUT', 'clock', { aheadMs: days * day * 1000 });
  return { a, c: cloud.client(), outer, secret, told, put, given, share, cancel, collect, names, ahead };
}

/** Browsers follow at once, so that no page in their history is the answer to a form. */
async function tryCode(user: CloudClient, key: string, code: string) {
  const { status, headers } = await user.ask(`/s/${key}/code`, { method: 'POST', body: `pwd=${code}` });
  expect(status).toBe(302);
  return user.ask(headers.location!);
}

test('a code opens what was shared, for this visitor and until it is changed', async () => {
  const { a, c, told, share } = await scene();
  const key = await share('aB12');
  const paths = [`/s/${key}`, `/s/${key}?dir=x`, `/s/${key}/file?id=${told}`, `/s/${key}/client`];
  for (const path of paths) {
    const { body } = await c.ask(path);
    expect(body).toContain('name="pwd"');
    expect(body).not.toMatch(/given|told|8 B/);
  }
  expect((await tryCode(c, key, 'ab12')).status).toBe(403);
  const opened = await c.ask(`/s/${key}?pwd=aB12`);
  expect([opened.status, opened.headers.location]).toEqual([302, `/s/${key}`]);
  expect((await c.ask(`/s/${key}`)).body).toContain('told.txt');
  expect((await c.ask(`/s/${key}/code?refused=wrong`)).headers.location).toBe(`/s/${key}`);
  expect((await c.ask(`/s/${key}/client`)).headers.location).toMatch(/^harbel:/);
  expect((await c.ask(paths[2]!)).body).toBe('told.txt');
  const { item_list } = await a.call(harbelShare.HarbelShareList, { offset: 0, size: 20, order: 0 });
  expect(item_list).toMatchObject([{ view_cnt: 1, down_cnt: 1 }]);

  await a.call(harbelShare.HarbelSharePwdModify, { share_key: key, share_new_pwd: 'aB13' });
  expect((await c.ask(paths[2]!)).status).toBe(403);
  const logged = [...cloud.lines, JSON.stringify(await a.control('GET', 'log'))].join('\n');
  expect(logged).not.toMatch(/a[Bb]1[23]/);
});

test('small letters open a link whose code has only capitals', async () => {
  const { c, share } = await scene();
  expect((await tryCode(c, await share('AB12'), 'ab12')).status).toBe(200);
});

test('ten wrong codes, wherever they are tried, close a link for a minute', async () => {
  const { a, c, told, share } = await scene();
  const [key, b] = [await share('aB12'), await cloud.user()];
  const download = (pwd: string) =>
    b.call(harbelShare.HarbelShareBatchDownload, {
      file_list: [{ file_id: told, pdir_key: '', file_name: '' }],
      download_type: 0,
      file_owner: '',
      pwd,
      share_key: key,
    });
  for (let tries = 0; tries < 5; tries++) {
    expect((await tryCode(c, key, 'none')).status).toBe(403);
    await expect(download('none')).rejects.toThrow('1902');
  }
  expect((await tryCode(c, key, 'aB12')).status).toBe(429);
  await expect(download('aB12')).rejects.toThrow('190054');
  await a.control('PUT', 'clock', { aheadMs: 61_000 });
  expect((await tryCode(c, key, 'aB12')).status).toBe(200);
  expect((await download('aB12')).file_list[0]!.retcode).toBe(0);

  await a.call(harbelShare.HarbelSharePwdModify, { share_key: key, share_new_pwd: 'aB13' });
  for (let files = 0; files < 11; files++) await expect(download('aB12')).rejects.toThrow('1902');
  expect((await tryCode(c, key, 'aB13')).status).toBe(200);
  await a.control('PUT', 'clock', { aheadMs: 0 });
});

test('all that a link does not show is as if it never was', async () => {
  const { a, c, outer, secret, told, put, given, share, cancel, ahead } = await scene();
  const [key, other, short] = [
    await share(),
    await share(),
    await share('', Math.floor(Date.now() / 1000) + 7 * day),
  ];
  const binned = await put(given, 'binned.txt');
  await a.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [],
    file_list: [{ pdir_key: given, file_id: binned }],
  });
  await cancel(a, other);
  const never = await c.ask(`/s/${'x'.repeat(22)}`);
  expect(never.status).toBe(404);
  await ahead(8);
  for (const path of [
    ...[outer, a.main, '', 'x'].map(dir => `/s/${key}?dir=${dir}`),
    ...[secret, binned, given, ''].map(id => `/s/${key}/file?id=${id}`),
    ...[other, short].flatMap(link => [`/s/${link}`, `/s/${link}/file?id=${told}`]),
    `/s/${key}/join`,
  ]) {
    const { status, body } = await c.ask(path);
    expect({ path, status, body }).toEqual({ path, status: 404, body: never.body });
  }
  expect((await c.ask(`/s/${key}/file?id=${told}`)).status).toBe(200);
  await ahead(0);

  await a.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [{ pdir_key: outer, dir_key: given }],
    file_list: [],
  });
  expect((await c.ask(`/s/${key}`)).body).toBe(never.body);
});

test('what was shared is downloaded, never shown as a page', async () => {
  const { c, put, given, share } = await scene();
  const page = await put(given, "grandma's page.html", '<script>alert(1)</script>');
  await put(given, 'a & b.txt');
  await put(given, '\u202Egnp.exe');
  const key = await share();
  const list = await c.ask(`/s/${key}`);
  expect(list.body).toContain('a &amp; b.txt');
  expect(list.body).toContain('<bdi>gnp.exe</bdi>');
  expect(list.headers['content-security-policy']).toContain("default-src 'none'");
  const { headers } = await c.ask(`/s/${key}/file?id=${page}`);
  expect(headers).toMatchObject({
    'content-type': 'application/octet-stream',
    'content-disposition': "attachment; filename*=UTF-8''grandma%27s%20page.html",
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-store',
  });
});

type Scene = Awaited<ReturnType<typeof scene>>;

test.each([
  { what: 'the link', end: ({ a, cancel }: Scene, key: string) => cancel(a, key) },
  {
    what: 'its code',
    end: ({ a }: Scene, share_key: string) =>
      a.call(harbelShare.HarbelSharePwdModify, { share_key, share_new_pwd: 'aB13' }),
  },
  {
    what: 'the picture',
    end: ({ a, given }: Scene, _: string, file_id: string) =>
      a.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
        dir_list: [],
        file_list: [{ pdir_key: given, file_id }],
      }),
  },
])(
  'the address of a picture stays the same for an account with a link, until $what ends',
  async ({ end }) => {
    const there = await scene();
    const { a, c, given, share } = there;
    const dot = sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } });
    const content = await dot.png().toBuffer();
    const { file_id: picture } = await uploadFile(a, { folder: given, name: 'a.png', content });
    const [b, key] = [await cloud.user(), await share('aB12')];
    await b.ask(`/s/${key}?pwd=aB12`);
    const { searchParams } = new URL((await b.ask(`/s/${key}/client`)).headers.location!);
    await b.call(harbelClipBoard.ClipBoardView, { trans_key: searchParams.get('share_key')! });
    const addressFor = async (user: CloudClient) => {
      const asked = { dir_key: given, load_type: 1, get_abstract_url: true } as const;
      const { FileItem_items } = await user.call(harbelOrdiskClient.DiskDirFileInfoList, asked);
      return FileItem_items.find(({ file_id }) => file_id === picture)!.thumb_url!;
    };
    const [owners, address] = [await addressFor(a), await addressFor(b)];
    expect(await addressFor(b)).toBe(address);
    const seen = async () => [(await c.ask(owners)).status, (await c.ask(`${address}?size=1600`)).status];
    expect(await seen()).toEqual([200, 200]);
    await end(there, key, picture);
    expect(await seen()).toEqual([200, 404]);
  },
);

test('an online document is read in the browser, as plain text', async () => {
  const { a, c, given, share } = await scene();
  const { location } = (await a.ask(`/create?type=tdoc&pdirKey=${given}`)).headers;
  const { pathname } = new URL(location!);
  await a.ask(pathname, { method: 'POST', body: 'text=%3Cb%3Ehello' });
  const key = await share();
  const target = /\/s\/\w+\/file\?id=\w+(?=">[^\n]*未命名文档)/.exec((await c.ask(`/s/${key}`)).body)![0];
  expect((await c.ask(target)).body).toContain('&lt;b&gt;hello');
});

test('a document that is open in two tabs loses neither text unseen', async () => {
  const { a, given, outer } = await scene();
  const { location } = (await a.ask(`/create?type=tdoc&pdirKey=${given}`)).headers;
  const { pathname } = new URL(location!);
  const open = async () => /name="base" value="(\w+)"/.exec((await a.ask(pathname)).body)![1]!;
  const save = (base: string, text: string) =>
    a.ask(pathname, { method: 'POST', body: `base=${base}&text=${text}` });
  const empty = await open();
  expect((await save(empty, 'a%0D%0Ab')).status).toBe(302);
  const base = await open();
  expect(base).toBe(hash('sha1', 'a\nb'));
  expect((await save(base, 'mine')).status).toBe(302);
  const answer = (await save(base, 'yours')).body;
  expect(answer).toMatch(/<textarea[^>]*>\nyours<[\s\S]*<pre>\nmine</);
  expect((await a.ask(pathname)).body).toContain('>\nmine<');
  const seen = /name="base" value="(\w+)"/.exec(answer)![1]!;
  expect((await save(seen, 'both')).status).toBe(302);
  expect((await a.ask(pathname)).body).toContain('>\nboth<');
  const dir_list = [{ dir_key: given, dir_name: '', pdir_key: outer, ppdir_key: '' }];
  await a.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list, file_list: [] });
  expect((await save(seen, 'late')).body).toContain('<pre>\nlate<');
});

test('a shared note is shown in a frame in which nothing can act, alone or beside files', async () => {
  const { a, c, outer, given } = await scene();
  const notes = new NoteClient(a);
  const foreign = '<script>alert(1)</script><img src="x" onerror="alert(2)">';
  const [id, markdown, secret] = [
    await notes.add(foreign, { title: 'a & b' }),
    await notes.add('**c**', { title: 'c', isMarkdown: true }),
    await notes.add('d'),
  ];
  const share = async (note_list: string[], dirs: string[] = []) => {
    const dir_list = dirs.map(dir_key => ({ pdir_key: outer, dir_key }));
    const request = { file_list: [], dir_list, note_list, share_type: 0, share_name: '' };
    return `/s/${(await a.call(harbelShare.HarbelShareAddV2, request)).share_key}`;
  };
  const [alone, beside] = [await share([id]), await share([id, markdown], [given])];
  const page = await c.ask(alone);
  const [, frame = ''] = /<iframe[^>]* src="([^"]+)"/.exec(page.body)!;
  expect(page.body).toContain('a &amp; b');
  expect(page.body).not.toMatch(/alert|\/client/);
  const { headers, body } = await c.ask(frame);
  expect(body).toContain(foreign);
  expect(headers['content-security-policy']).toMatch(
    /^sandbox (?!.*(scripts|same-origin)).*default-src 'none'/,
  );

  expect((await c.ask(beside)).body).toMatch(/a &amp; b.*given.*/s);
  expect((await c.ask(`${beside}/note?id=${markdown}`)).body).toContain(`${beside}/note/text?id=${markdown}`);
  expect((await c.ask(`${beside}/note/text?id=${markdown}`)).body).toContain('<strong>c</strong>');
  for (const path of [`${alone}/note/text?id=${secret}`, `${alone}/note?id=${markdown}`, `${alone}/note`]) {
    expect((await c.ask(path)).status, path).toBe(404);
  }
  await notes.remove(id);
  expect([(await c.ask(alone)).status, (await c.ask(frame)).status]).toEqual([404, 404]);
});

test('another account can do nothing with a link but open it, and nothing with others’ files', async () => {
  const { a, outer, given, told, share, cancel, collect, names } = await scene();
  const [b, key, inbox_key] = [await cloud.user(), await share(), await collect()];
  const folder = { dir_key: given, dir_name: '', start: 0, count: 9, get_abstract_url: false };
  const add = { dir_list: [], note_list: [], share_type: 0, share_name: 'x' };
  const { HarbelInboxAdd, HarbelInboxAccessPolicySet } = harbelFileInboxClient;
  for (const attempt of [
    () => b.call(harbelClipBoard.ClipBoardView, { trans_key: key }),
    () => b.call(harbelShare.HarbelShareDirList, { ...folder, share_key: key }),
    () => b.call(harbelShare.HarbelSharePwdCreate, { share_key: key, share_pwd: 'mine' }),
    () => b.call(harbelShare.HarbelSharePwdDelete, { share_key: key }),
    () => b.call(harbelShare.HarbelShareAddV2, { ...add, file_list: [{ pdir_key: given, file_id: told }] }),
    () => b.call(HarbelInboxAdd, { dir_item: { ppdir_key: '', pdir_key: outer, dir_key: given } }),
    () => b.call(HarbelInboxAccessPolicySet, { inbox_key, is_close_inbox: true }),
  ]) {
    await expect(attempt()).rejects.toThrow(/^1020/);
  }
  expect((await cancel(b, key)).ret_item_list[0]!.ret).toBe(1020);
  const all = { offset: 0, size: 20, order: 0 };
  expect((await b.call(harbelShare.HarbelShareList, all)).total).toBe(0);
  expect((await a.call(harbelShare.HarbelShareList, all)).item_list).toMatchObject([{ share_pwd: '' }]);
  expect((await b.ask(`/c/${inbox_key}/b.txt`, { method: 'PUT', body: 'b' })).status).toBe(201);
  expect(await names()).toEqual(['b.txt', 'told.txt']);
});

test('after its deadline a folder is listed like any other, and can get a new link', async () => {
  const { a, outer, collect, ahead } = await scene();
  const inbox_key = await collect();
  const list = async (local_version = '') => {
    const request = { dir_key: outer, load_type: 0, local_version } as const;
    const { DirItem_items, server_version } = await a.call(harbelOrdiskClient.DiskDirFileInfoList, request);
    return { keys: DirItem_items.map(({ ext_info }) => ext_info?.inbox_key), server_version };
  };
  const expired_time = Math.floor(Date.now() / 1000) + day;
  await a.call(harbelFileInboxClient.HarbelInboxAccessPolicySet, { inbox_key, expired_time });
  const { keys, server_version } = await list();
  expect(keys).toEqual([inbox_key]);
  await ahead(2);
  expect((await list(server_version)).keys).toEqual([undefined]);
  const next = await collect();
  expect(next).not.toBe(inbox_key);
  expect((await list()).keys).toEqual([next]);
  await ahead(0);
});

test('others send files into a folder while it collects, and see and replace nothing there', async () => {
  const { a, c, collect, names, ahead } = await scene();
  const key = await collect();
  const send = async (name: string, body = 'new', headers = {}) =>
    (await c.ask(`/c/${key}/${name}`, { method: 'PUT', body, headers })).status;
  const expected = ['told(1).txt', 'told.txt', 'x.txt'];
  expect([await send('told.txt'), await send('..%2Fx.txt'), await send('..%5Cx.txt')]).toEqual([
    201, 201, 201,
  ]);
  expect(await names()).toEqual(expected);

  expect((await c.ask(`/c/${key}/told.txt`)).status).toBe(404);
  expect(await send('y.txt', 'y', { 'sec-fetch-site': 'cross-site' })).toBe(403);
  const giveSpace = (total_space: number) =>
    a.control('PATCH', `accounts/${a.cookies.get('uid')}`, { total_space });
  await giveSpace(1);
  expect((await c.ask(`/c/${key}`)).status).toBe(200);
  await giveSpace(30);
  expect(await send('y.txt', 'y'.repeat(40))).toBe(413);
  expect((await c.ask(`/c/${key}?bytes=40`)).status).toBe(413);
  const policy = (change: object) =>
    a.call(harbelFileInboxClient.HarbelInboxAccessPolicySet, { inbox_key: key, ...change });
  await policy({ expired_time: Math.floor(Date.now() / 1000) + day });
  await ahead(2);
  expect([await send('y.txt', 'y'), (await c.ask(`/c/${key}`)).status]).toEqual([410, 410]);
  await ahead(0);
  const contents = () => readdirSync(path.join(cloud.folder, 'blobs'), { recursive: true, encoding: 'utf8' });
  const before = contents();
  const added = () => contents().filter(name => !before.includes(name));
  await a.control('PUT', 'faults', [{ match: { path: '/c/' }, bytesPerSecond: 1 }]);
  const slow = send('y.txt', 'yyy');
  await expect.poll(added).not.toEqual([]);
  await policy({ is_close_inbox: true });
  await a.control('PUT', 'faults', []);
  expect([await slow, await send('y.txt', 'y'), (await c.ask(`/c/${key}`)).status]).toEqual([410, 410, 410]);
  expect(await names()).toEqual(expected);
  expect(added()).toEqual([]);
});

test('a visitor who falls silent is cut off after a minute, and nothing stays of what came', async () => {
  const { collect } = await scene();
  const address = { host: '127.0.0.1', port: cloud.port, path: `/c/${await collect()}/a.txt` };
  const drafts = () => readdirSync(path.join(cloud.folder, 'blobs/drafts'));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const sending = request({ ...address, method: 'PUT', headers: { 'content-length': 2 } });
  const answer = once(sending, 'response');
  sending.write('a');
  await expect.poll(drafts).toHaveLength(1);
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  await expect(answer).rejects.toThrow('socket hang up');
  await expect.poll(drafts).toEqual([]);
});

test.runIf(hasSmallDisk)('what visitors send leaves some of the disk to the cloud', async () => {
  const { c, collect } = await scene();
  const address = `/c/${await collect()}`;
  const disk = new SmallDisk(path.join(cloud.folder, 'blobs'), '8m');
  const body = Buffer.alloc(8 * 1024 * 1024 - 40_000);
  const headers = { 'transfer-encoding': 'chunked' };
  expect((await c.ask(`${address}?bytes=${body.length}`)).status).toBe(413);
  expect((await c.ask(`${address}/a.txt`, { method: 'PUT', body, headers })).status).toBe(413);
  disk.unmount();
});
