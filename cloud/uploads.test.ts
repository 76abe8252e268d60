import { hash, randomBytes } from 'node:crypto';
import { truncateSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { downloadFile } from './client/downloadFile';
import { SafeBoxClient } from './client/SafeBoxClient';
import { UploadClient, uploadFile } from './client/uploadFile';
import type { NodeChange } from './store/NodeHistory';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const slice = 1000;
const shaOf = (content: Uint8Array) => hash('sha1', content);

async function makeUser() {
  const user = await cloud.user();
  const ask = (filename: string, content: Uint8Array, more: object = {}) =>
    user.call(drive.DiskFileUpload, {
      pdir_key: user.main,
      filename,
      file_sha: shaOf(content),
      file_md5: '',
      file_size: content.length,
      ...more,
    });
  const files = async () => {
    const page = await user.call(drive.DiskDirFileInfoList, { dir_key: user.main, load_type: 1 });
    return page.FileItem_items;
  };
  const put = (name: string, content: Uint8Array, replaces?: true) =>
    uploadFile(user, { folder: user.main, name, content, replaces });
  return { user, ask, files, put };
}

test('the name decides where an uploaded file goes', async () => {
  const { user, ask, files, put } = await makeUser();
  const [first, second, third] = [1, 2, 3].map(() => randomBytes(10));
  const a = await put('a.txt', first!);
  expect((await put('a.txt', second!)).filename).toBe('a(1).txt');
  for (const [name, content] of [
    ['a.txt', first!],
    ['a.txt', second!],
  ] as const) {
    // As after a crash that took the answer away.
    expect((await ask(name, content)).file_exist).toBe(true);
  }
  expect((await files()).map(file => file.filename).sort()).toEqual(['a(1).txt', 'a.txt']);

  const replaced = await put('a.txt', third!, true);
  expect(replaced).toMatchObject({ filename: 'a.txt', file_id: a.file_id, file_version: 2 });
  expect((await files()).find(file => file.file_id === a.file_id)).toMatchObject({
    file_sha: shaOf(third!),
    file_mtime: replaced.file_mtime,
  });

  await createFolder(user, user.main, 'b');
  await user.ask('/create?type=tdoc');
  const document = '未命名文档';
  const other = randomBytes(10);
  expect((await ask('b', other)).filename).toBe('b(1)');
  expect((await ask(document, other)).filename).toBe(`${document}(1)`);
  for (const [name, more, code] of [
    ['b', { file_exist_option: 1 }, 1051],
    [document, { file_exist_option: 1 }, 1051],
    ['a/b', { pdir_key: 'gone' }, 1019],
    ['a/b', {}, 1088],
    ['x'.repeat(256), {}, 1080],
    ['c', { file_size: 1e15 }, 1053],
  ] as const) {
    await expect(ask(name, other, more), name).rejects.toMatchObject({ code });
  }
});

test('the control tells what has become of a file', async () => {
  const { user, put } = await makeUser();
  const history = async () => (await user.control('GET', 'history')) as NodeChange[];
  await history();
  const [first, second] = [1, 2].map(() => randomBytes(10));
  const { file_id } = await put('a.txt', first!);
  await put('a.txt', second!, true);
  const file = { file_id, pdir_key: user.main };
  await user.call(drive.DiskDirFileBatchDeleteEx, { dir_list: [], file_list: [file] });
  await user.call(drive.DiskRecycleClear, {});
  const changes = (await history()).filter(({ key }) => key === file_id);
  expect(changes.map(({ sha, binned_with, is_gone }) => [sha, binned_with, is_gone])).toEqual([
    [shaOf(first!), null, 0],
    [shaOf(second!), null, 0],
    [shaOf(second!), file_id, 0],
    [shaOf(second!), file_id, 1],
  ]);
});

test('a content that the account has is listed at once, that of another account is not', async () => {
  const { user, ask, put, files } = await makeUser();
  const content = randomBytes(10);
  const [{ file_id }] = [await put('a.txt', content)];
  await user.call(drive.DiskDirFileBatchDeleteEx, {
    dir_list: [],
    file_list: [{ file_id, pdir_key: user.main }],
  });
  expect(await ask('b.txt', content)).toMatchObject({ file_exist: true, filename: 'b.txt' });
  expect((await ask('c.txt', new Uint8Array())).file_exist).toBe(true);
  expect((await files()).map(file => file.filename).sort()).toEqual(['b.txt', 'c.txt']);
  expect((await (await makeUser()).ask('b.txt', content)).file_exist).toBe(false);
});

test('a content that a loss of power has cut short has to come anew, and heals what has it', async () => {
  const { user, ask, put } = await makeUser();
  const content = randomBytes(1000);
  const { file_id } = await put('a.txt', content);
  const sha = shaOf(content);
  truncateSync(path.join(cloud.folder, 'blobs', sha.slice(0, 2), sha), 500);
  expect((await ask('b.txt', content)).file_exist).toBe(false);
  await put('b.txt', content);
  expect(await downloadFile(user, user.main, file_id)).toEqual(content);
});

test('a small file needs no opening, and only what was announced is listed', async () => {
  const { user, ask, files } = await makeUser();
  const [content, other] = [randomBytes(900), randomBytes(900)];
  const server = new UploadClient(user, (await ask('a.bin', content)).check_key!);
  await server.sendWhole(other);
  expect((await server.commit()).ret).toBe(-89004);
  // The second time as after a lost answer.
  for (const _ of [1, 2]) expect((await server.sendWhole(content)).ret).toBe(0);
  expect((await server.commit()).ret).toBe(0);
  expect(await files()).toMatchObject([{ filename: 'a.bin', file_sha: shaOf(content) }]);
});

test('a grant is void after ten minutes, unless the upload has begun', async () => {
  const { user, ask } = await makeUser();
  const [unused, used] = [randomBytes(10), randomBytes(10)];
  const serverFor = async (content: Uint8Array) =>
    new UploadClient(user, (await ask('a', content)).check_key!);
  const [first, second] = [await serverFor(unused), await serverFor(used)];
  await second.open(used, slice);
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    vi.setSystemTime(Date.now() + 11 * 60_000);
    expect((await first.open(unused, slice)).ret).toBe(108388);
    expect((await second.open(used, slice)).ret).toBe(0);
  } finally {
    vi.useRealTimers();
  }
});

test.each([
  { turn: 'first', there: 'a file' },
  { turn: 'last', there: 'a file' },
  { turn: 'first', there: 'nothing' },
])(
  'an upload that was asked for $turn, when $there was there, replaces nothing that another has brought since',
  async ({ turn, there }) => {
    const { user, ask, files, put } = await makeUser();
    const [first, mine, others] = [1, 2, 3].map(() => randomBytes(10)) as [Buffer, Buffer, Buffer];
    if (there !== 'nothing') await put('a.txt', first);
    const begin = async (content: Buffer) => {
      const file_exist_option = content === others && there === 'nothing' ? 2 : 1;
      const { check_key } = await ask('a.txt', content, { file_exist_option });
      const server = new UploadClient(user, check_key!);
      const { channels } = await server.open(content, slice);
      await server.send(0, channels![0]!, content);
      return server;
    };
    const contents = turn === 'first' ? [mine, others] : [others, mine];
    const uploads = new Map<Buffer, UploadClient>();
    for (const content of contents) uploads.set(content, await begin(content));
    expect((await uploads.get(others)!.commit()).ret).toBe(0);
    expect((await uploads.get(mine)!.commit()).ret).toBe(108388);
    expect((await files()).map(file => file.file_sha)).toEqual([shaOf(others)]);
    await put('a.txt', mine, true);
    expect((await files()).map(file => file.file_sha)).toEqual([shaOf(mine)]);
  },
);

const { DiskFileRename, DiskDirFileBatchDeleteEx } = drive;
test.each([
  {
    what: 'renamed',
    change: (user: CloudClient, pdir_key: string, file_id: string) =>
      user.call(DiskFileRename, { pdir_key, file_id, filename: 'b.txt' }),
  },
  {
    what: 'deleted',
    change: (user: CloudClient, pdir_key: string, file_id: string) =>
      user.call(DiskDirFileBatchDeleteEx, { dir_list: [], file_list: [{ file_id, pdir_key }] }),
  },
])('what was to replace a file that has been $what since is not listed beside it', async ({ change }) => {
  const { user, ask, files, put } = await makeUser();
  const { file_id } = await put('a.txt', randomBytes(10));
  const content = randomBytes(10);
  const server = async () =>
    new UploadClient(user, (await ask('a.txt', content, { file_exist_option: 1 })).check_key!);
  const early = await server();
  await early.sendWhole(content);
  await change(user, user.main, file_id);
  expect((await early.commit()).ret).toBe(108388);
  expect((await files()).map(file => file.filename)).not.toContain('a.txt');
  const again = await server();
  await again.sendWhole(content);
  expect((await again.commit()).ret).toBe(0);
});

const gone = 1202;
const isOther = 1201;
test.each([
  { what: 'is as it was', code: 0 },
  { what: 'holds something newer', change: 'save', code: isOther },
  { what: 'holds again what it did, after something else', change: 'restore', code: isOther },
  { what: 'has been renamed', change: 'rename', code: gone },
  { what: 'has given its name to another', change: 'swap', code: isOther },
  { what: 'has come where nothing was', was: 'nothing', change: 'save', code: isOther },
  { what: 'still is not there', was: 'nothing', code: 0 },
] as const)('what replaces a file that its sender has seen is taken when that $what', async asked => {
  for (const moment of ['question', 'end']) {
    const { user, ask, files, put } = await makeUser();
    const [seen, newer, mine] = [1, 2, 3].map(() => randomBytes(10)) as [Buffer, Buffer, Buffer];
    const there = 'was' in asked ? undefined : await put('a.txt', seen);
    const replacing = {
      file_exist_option: 1,
      base_file_id: there?.file_id ?? '',
      base_file_version: there?.file_version,
    };
    const begin = async () => {
      const server = new UploadClient(user, (await ask('a.txt', mine, replacing)).check_key!);
      await server.sendWhole(mine);
      return server;
    };
    const begun = moment === 'end' && (await begin());
    const { change, code } = { change: undefined, ...asked };
    if (change === 'save' || change === 'restore') await put('a.txt', newer, true);
    if (change === 'restore') await put('a.txt', seen, true);
    if (change === 'rename' || change === 'swap')
      await user.call(DiskFileRename, { pdir_key: user.main, file_id: there!.file_id, filename: 'b.txt' });
    if (change === 'swap') await put('a.txt', newer);
    const before = await files();
    // What was permitted before somebody else has saved is void, and asking again tells why.
    if (begun && code) expect([code, 108388]).toContain((await begun.commit()).ret);
    if (code) await expect(begin()).rejects.toMatchObject({ code });
    else expect((await (begun || (await begin())).commit()).ret).toBe(0);
    if (code) expect(await files()).toEqual(before);
    else expect((await files()).map(file => file.file_sha)).toEqual([shaOf(mine)]);
  }
});

test.each([
  { there: 'nothing', option: 2, name: 'a.txt' },
  { there: 'another file', option: 2, name: 'a(1).txt' },
  { there: 'the file to replace', option: 1, name: 'a.txt' },
])('one upload makes one file where $there was, and the last turn stays', async ({ there, option, name }) => {
  const { user, ask, files, put } = await makeUser();
  const seen = there === 'nothing' ? undefined : await put('a.txt', randomBytes(10));
  const base = { base_file_id: seen?.file_id ?? '', base_file_version: seen?.file_version };
  const turn = async (upload_turn: number, content: Buffer) => {
    const more = { file_exist_option: option, upload_id: 'one', upload_turn, ...(option === 1 && base) };
    const server = new UploadClient(user, (await ask('a.txt', content, more)).check_key!);
    await server.sendWhole(content);
    return server;
  };
  const own = async () => (await files()).filter(file => file.filename === name).map(file => file.file_sha);
  const [first, second, late, last] = [1, 2, 3, 4].map(() => randomBytes(10)) as Buffer[];
  expect((await (await turn(1, first!)).commit()).ret).toBe(0);
  const held = await turn(2, late!);
  expect((await (await turn(3, second!)).commit()).ret).toBe(0);
  expect((await held.commit()).ret).toBe(108388);
  // The account has this content: it would be listed at once.
  await expect(turn(1, first!)).rejects.toMatchObject({ code: 108388 });
  expect(await own()).toEqual([shaOf(second!)]);
  expect(await files()).toHaveLength(there === 'another file' ? 2 : 1);

  await put(name, randomBytes(10), true);
  const others = await own();
  if (option === 1) await expect(turn(4, last!)).rejects.toMatchObject({ code: isOther });
  else expect((await (await turn(4, last!)).commit()).ret).toBe(0);
  expect(await own(), 'of others').toEqual(others);
});

test('what an upload has made unheard is not listed again, wherever it lies now, nor open when it was locked away', async () => {
  const { user, ask, files, put } = await makeUser();
  const content = randomBytes(10);
  const asked = (upload_turn: number) => ask('a.txt', content, { upload_id: 'one', upload_turn });
  const server = new UploadClient(user, (await asked(1)).check_key!);
  await server.sendWhole(content);
  expect((await server.commit()).ret).toBe(0);
  const { file_id } = (await files())[0]!;
  const file = { file_id, filename: 'a.txt' };
  await user.call(drive.DiskFileRename, { pdir_key: user.main, ...file, filename: 'b.txt' });
  expect(await asked(2)).toMatchObject({ file_exist: true, file_id, filename: 'b.txt' });
  const theirs = randomBytes(10);
  await put('b.txt', theirs, true);
  // Its sender hasn't seen that version.
  expect(await asked(3)).toMatchObject({ file_exist: true, file_id, file_version: 1 });
  expect((await files()).map(({ file_sha }) => file_sha)).toEqual([shaOf(theirs)]);

  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(user).setUp('open sesame');
  await box.moveIn([file_id]);
  await expect(asked(4)).rejects.toMatchObject({ code: gone });
  expect(await files()).toEqual([]);
});

test('blocks of a broken upload are kept, those of another content are not', async () => {
  const { user, ask, files } = await makeUser();
  const content = randomBytes(3500);
  const grant = await ask('a.bin', content);
  expect((await ask('a.bin', content)).check_key, 'asked twice').toBe(grant.check_key);
  const server = new UploadClient(user, grant.check_key!);
  const { channels } = await server.open(content, slice);
  const send = (
    to: UploadClient,
    block: number,
    bytes = content.subarray(block * slice, (block + 1) * slice),
  ) => to.send(block, channels![0]!, bytes);
  expect((await server.send(0, 'other', content)).ret).toBe(10008);
  for (const block of [0, 1, 3]) expect((await send(server, block)).ret).toBe(0);
  await user.control('PUT', 'faults', [{ match: { path: '/upload/' }, cutAfter: 500 }]);
  await expect(send(server, 2)).rejects.toThrow();
  await user.control('PUT', 'faults', []);

  await user.control('POST', 'expire-grants');
  expect((await server.open(content, slice)).ret).toBe(108388);
  const next = new UploadClient(user, (await ask('b.bin', content)).check_key!);
  const opened = await next.open(content, slice);
  expect(opened.have).toEqual([
    [0, 2],
    [3, 4],
  ]);
  expect((await next.send(2, opened.channels![0]!, content.subarray(2000, 3000))).ret).toBe(0);
  const [once, twice] = await Promise.all([next.commit(), next.commit()]);
  expect(twice).toEqual(once);
  expect(await next.commit()).toEqual(once);
  expect(await files()).toMatchObject([{ file_id: once.file_id, filename: 'b.bin', file_size: 3500 }]);

  const other = randomBytes(900);
  const bad = new UploadClient(user, (await ask('c.bin', other)).check_key!);
  const { channels: [channel] = [] } = await bad.open(other, slice);
  await bad.send(0, channel!, randomBytes(900));
  expect((await bad.commit()).ret).toBe(-89004);
  expect((await bad.open(other, slice)).have).toEqual([]);
  expect(await files()).toHaveLength(1);
});

test('whoever sends too much can go on over the same connection', async () => {
  const { user, ask } = await makeUser();
  const server = new UploadClient(user, (await ask('a.bin', randomBytes(70_000))).check_key!);
  for (const _ of [1, 2]) expect((await server.sendWhole(randomBytes(200_000))).ret).toBe(-89004);
});
