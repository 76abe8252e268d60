import { spawn } from 'node:child_process';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HashThreads } from '../../../engine';
import { blockSize, FileServer, sha1Of, TestClient } from './testDownloads';

const done = { type: 'done' };
const failed = (msg: string) => ({ type: 'fail', error: { msg } });
const blocks = (count: number) => count * blockSize;

async function prepare() {
  const root = mkdtempSync(path.join(tmpdir(), 'downloads-'));
  const folder = path.join(root, 'folder');
  mkdirSync(folder);
  const server = await new FileServer().start();
  const clients: TestClient[] = [];
  onTestFinished(async () => {
    await Promise.all(clients.map(client => client.quit()));
    server.stop();
    rmSync(root, { recursive: true });
  });
  const userData = (name: string) => {
    mkdirSync(path.join(root, name), { recursive: true });
    return path.join(root, name);
  };
  return {
    folder,
    server,
    userData,
    open(name = 'client') {
      const client = new TestClient(userData(name));
      clients.push(client);
      return client;
    },
    async quit(client: TestClient) {
      clients.splice(clients.indexOf(client), 1);
      expect(await client.quit()).toBe(true);
    },
    inFolder: () =>
      Object.fromEntries(
        readdirSync(folder).map(name => [name, sha1Of(readFileSync(path.join(folder, name)))]),
      ),
  };
}

test.for([0, 1, blocks(1), blocks(1) + 1, blocks(5) + 7])('a file of %i bytes arrives whole', async size => {
  const { folder, server, open, inFolder } = await prepare();
  const file = server.add('a', size);
  expect(await open().start('1', folder, file).ended).toMatchObject(done);
  expect(inFolder()).toEqual({ 'file.bin': file.fileSha1 });
});

/** Begins a download of 40 blocks, and comes back when 30 of them are there. */
async function loadMost(server: FileServer, client: TestClient, folder: string) {
  const file = server.add('a', blocks(40));
  server.letThrough(blocks(30));
  let loaded = 0;
  const task = client.start('1', folder, file, {
    loaded: bytes => {
      loaded = bytes;
    },
  });
  await expect.poll(() => loaded).toBe(blocks(30));
  server.letThrough(Number.POSITIVE_INFINITY);
  const { targetPath: resumePath, downloadCheckpointVersion: checkpointVersion } = task;
  return { file, task, before: { resumePath, checkpointVersion } };
}

test('a paused download fetches what is missing, a cancelled one leaves nothing', async () => {
  const { folder, server, open, inFolder } = await prepare();
  const client = open();
  const { file, task, before } = await loadMost(server, client, folder);
  await client.service.pauseDownload(task.fileId);
  const { sent } = server;
  expect(await client.start('1', folder, file, before).ended).toMatchObject(done);
  expect(inFolder()).toEqual({ 'file.bin': file.fileSha1 });
  expect(server.sent - sent).toBeLessThan(blocks(30));

  server.letThrough(blocks(10));
  const other = client.start('2', folder, { ...file, filename: 'other.bin' });
  await expect.poll(() => readdirSync(folder).length).toBeGreaterThan(1);
  client.service.stopDownload(other.fileId, true);
  await expect.poll(() => readdirSync(folder)).toEqual(['file.bin']);
});

test('a download that is cancelled while its file is checked leaves nothing', async () => {
  const { folder, server, open } = await prepare();
  const client = open();
  const checking = new Promise<void>(begin =>
    vi.spyOn(HashThreads.prototype, 'hashFile').mockImplementationOnce((_file, { signal } = {}) => {
      begin();
      return new Promise((_, stop) => signal!.addEventListener('abort', stop));
    }),
  );
  const { fileId } = client.start('1', folder, server.add('a', blocks(1)));
  await checking;
  client.service.stopDownload(fileId, true);
  await expect.poll(() => readdirSync(folder)).toEqual([]);
});

test.for([false, true])(
  'after a quit a download goes on (its checkpoint is required: %s)',
  async required => {
    const { folder, server, open, quit, inFolder } = await prepare();
    const client = open();
    const { file, before } = await loadMost(server, client, folder);
    await quit(client);
    const { sent } = server;
    const again = open().start('1', folder, file, { ...before, requireExistingCheckpoint: required });
    expect(await again.ended).toMatchObject(done);
    expect(inFolder()).toEqual({ 'file.bin': file.fileSha1 });
    expect(server.sent - sent).toBeLessThan(blocks(30));
  },
);

test.for([
  { who: 'the next download', taskId: '2' },
  { who: 'the same one, begun anew,', taskId: '1' },
])(
  'what an earlier run has half loaded goes with its task, and $who has the name at once',
  async ({ taskId }) => {
    const { folder, server, open, quit, inFolder } = await prepare();
    const earlier = open();
    const { file, before } = await loadMost(server, earlier, folder);
    await quit(earlier);
    const client = open();
    client.forget('1');
    const again = client.start(taskId, folder, file, taskId === '1' ? before : {});
    expect(await again.ended).toMatchObject(done);
    expect(inFolder()).toEqual({ 'file.bin': file.fileSha1 });
  },
);

test('a download keeps what it has loaded to the place of one that goes', async () => {
  const { folder, server, open, quit, inFolder } = await prepare();
  const earlier = open();
  const { file } = await loadMost(server, earlier, folder);
  await quit(earlier);
  for (const name of readdirSync(folder)) rmSync(path.join(folder, name));
  const client = open();
  const { sent } = server;
  server.letThrough(blocks(20));
  const { ended } = client.start('2', folder, file);
  await expect.poll(() => server.sent - sent).toBe(blocks(20));
  client.forget('1');
  server.letThrough(Number.POSITIVE_INFINITY);
  expect(await ended).toMatchObject(done);
  expect(inFolder()).toEqual({ 'file.bin': file.fileSha1 });
  expect(server.sent - sent).toBeLessThan(blocks(55));
});

test('a file that somebody has put in the place of a half-loaded one stays when its download goes', async () => {
  const { folder, server, open, quit, inFolder } = await prepare();
  const before = open();
  await loadMost(server, before, folder);
  await quit(before);
  writeFileSync(path.join(folder, 'file.bin.hbdl'), 'mine');
  const client = open();
  client.forget('1');
  await quit(client);
  expect(inFolder()).toMatchObject({ 'file.bin.hbdl': sha1Of('mine') });
});

test('where all that was half loaded goes, a folder out of reach keeps nothing but its own', async () => {
  const { folder, server, open, quit, inFolder } = await prepare();
  const before = open();
  await loadMost(server, before, folder);
  await quit(before);
  const client = open();
  const lost = path.join(path.dirname(folder), 'lost');
  symlinkSync(lost, lost);
  const [target] = client.targets;
  await client.service.discardAll([{ ...target!, targetPath: path.join(lost, 'there/file.bin') }, target!]);
  expect(inFolder()).toEqual({});
});

test('a quit before anything has arrived costs nothing', async () => {
  const { folder, server, open, quit, inFolder } = await prepare();
  const client = open();
  const files = [blocks(3), 5000].map((size, at) => ({ filename: `${at}`, ...server.add(`${at}`, size) }));
  server.letThrough(1000);
  const tasks = files.map((file, at) => client.start(`${at}`, folder, file));
  await expect.poll(() => server.sent).toBe(1000);
  await quit(client);
  expect(inFolder()).toEqual({});
  server.letThrough(Number.POSITIVE_INFINITY);
  const next = open();
  const begunAndNew = [...files, { ...files[1]!, filename: 'new' }];
  const ends = begunAndNew.map((file, at) => {
    const { targetPath: resumePath, downloadCheckpointVersion: checkpointVersion } = tasks[at] ?? {};
    const order = { resumePath, checkpointVersion, requireExistingCheckpoint: true };
    return next.start(`${at}`, folder, file, order).ended;
  });
  expect(await Promise.all(ends)).toMatchObject([done, done, done]);
  expect(inFolder()).toEqual(Object.fromEntries(begunAndNew.map(each => [each.filename, each.fileSha1])));
});

test('after kill -9 the same downloads end with whole files under their own names', async () => {
  const { folder, server, userData, open, inFolder } = await prepare();
  const sizes = [blocks(20), ...Array.from({ length: 40 }, (_, at) => at * 5000)];
  const files = sizes.map((size, at) => ({ filename: `${at}.bin`, ...server.add(String(at), size) }));
  server.letThrough(blocks(10));
  const script = fileURLToPath(new URL('./testDownloadProcess.ts', import.meta.url));
  const order = JSON.stringify({ userData: userData('client'), folder, files });
  const killed = spawn(process.execPath, ['--import', 'tsx', script, order], { stdio: 'inherit' });
  onTestFinished(() => void killed.kill('SIGKILL'));
  await expect.poll(() => server.sent).toBe(blocks(10));
  killed.kill('SIGKILL');
  await new Promise(resolve => killed.once('exit', resolve));

  server.letThrough(Number.POSITIVE_INFINITY);
  const client = open();
  const ends = await Promise.all(files.map((file, at) => client.start(String(at), folder, file).ended));
  expect(ends.filter(({ type }) => type !== 'done')).toEqual([]);
  expect(inFolder()).toEqual(Object.fromEntries(files.map(({ filename, fileSha1 }) => [filename, fileSha1])));
});

test.for([
  { comes: 'while it runs', isPaused: false },
  { comes: 'while it is paused', isPaused: true },
])(
  'a file that comes to the name of a download $comes stays, and the download goes on beside it',
  async ({ isPaused }) => {
    const { folder, server, open, quit, inFolder } = await prepare();
    const file = server.add('a', blocks(40));
    server.letThrough(blocks(30));
    let client = open();
    let loaded = 0;
    const moved: string[] = [];
    const order = {
      loaded: (bytes: number) => void (loaded = bytes),
      onMoved: ({ filename }: { filename: string }) => void moved.push(filename),
    };
    let { ended } = client.start('1', folder, file, order);
    await expect.poll(() => loaded).toBe(blocks(30));
    if (isPaused) await quit(client);
    writeFileSync(path.join(folder, 'file.bin'), 'mine');
    server.letThrough(Number.POSITIVE_INFINITY);
    if (isPaused) {
      client = open();
      ({ ended } = client.start('1', folder, file, order));
    }
    expect(await ended).toMatchObject(done);
    expect(inFolder()).toEqual({ 'file.bin': sha1Of('mine'), 'file(1).bin': file.fileSha1 });
    expect(moved).toEqual(['file(1).bin']);
    expect(server.sent).toBeLessThan(blocks(60));
  },
);

test('what is there already needs no download where that is enough, and anything else stays', async () => {
  const { folder, server, open, inFolder } = await prepare();
  const file = server.add('a', blocks(2));
  const other = server.add('b', blocks(2));
  const client = open();
  await client.start('1', folder, other).ended;
  const sent = () => server.sent / blocks(2);
  const again = (id: string) => client.start(id, folder, file, { mayBeThere: true }).ended;
  expect(await again('2')).toMatchObject(done);
  expect(await again('3')).toMatchObject(done);
  expect(inFolder()).toEqual({ 'file.bin': other.fileSha1, 'file(1).bin': file.fileSha1 });
  expect(sent()).toBe(2);
});

test('two clients that load one file into one folder never mix their bytes', async () => {
  const { folder, server, open, inFolder } = await prepare();
  const clients = [open('one'), open('two')];
  for (let turn = 0; turn < 10; turn++) {
    const file = server.add(String(turn), blocks(turn % 3) + 100_000);
    const started = clients.map(client =>
      client.start(String(turn), folder, { ...file, filename: `${turn}.bin` }),
    );
    const ends = await Promise.all(started.map(({ ended }) => ended));
    expect(ends.some(({ type }) => type === 'done')).toBe(true);
    for (const [at, { type }] of ends.entries())
      if (type === 'done') expect(inFolder()[started[at]!.filename]).toBe(file.fileSha1);
  }
});

test('what has changed in the cloud during a pause comes whole and under the same name', async () => {
  const { folder, server, open, inFolder } = await prepare();
  const client = open();
  const { task, before } = await loadMost(server, client, folder);
  await client.service.pauseDownload(task.fileId);
  const changed = server.add('a', blocks(40));
  expect(await client.start('1', folder, changed, before).ended).toMatchObject(done);
  expect(inFolder()).toEqual({ 'file.bin': changed.fileSha1 });
});

test('an approved overwrite replaces the file, and a bad one gives it back', async () => {
  const { folder, server, open, inFolder } = await prepare();
  const file = server.add('a', blocks(2));
  const client = open();
  writeFileSync(path.join(folder, 'file.bin'), 'mine');
  const wrong = { ...file, fileSha1: '0'.repeat(40) };
  expect(await client.start('1', folder, wrong, { allowOverwrite: true }).ended).toMatchObject(
    failed('下载文件校验失败。目标文件 SHA-1 与云端记录不符'),
  );
  expect(inFolder()).toEqual({ 'file.bin': sha1Of('mine') });
  expect(await client.start('2', folder, file, { allowOverwrite: true }).ended).toMatchObject(done);
  expect(inFolder()).toEqual({ 'file.bin': file.fileSha1 });
});
