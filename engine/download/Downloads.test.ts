/*
 * Runs whole downloads against a local server, with a fresh engine and a temporary folder for each
 * test. They are judged by what lies in the folder, what the server was asked for and what the
 * host is told at the end. Each test first calls `serve`, which sets the shared `server`; `file`
 * takes URL and size from it and can't be used before. Throttling, faults and restarts of the
 * server decide where a download is interrupted.
 */
import { spawn } from 'node:child_process';
import { hash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lastingPort } from '../../e2e/lastingPort';
import { TestHost, TestServer } from './testHost';

const MiB = 2 ** 20;

let folder: string;
let host: TestHost;
let server: TestServer;

beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'harbel-download-'));
  host = await new TestHost().init();
});

// The engine ends first, as its tasks still use the server and the folder.
afterEach(async () => {
  await host.engine.fini();
  await server.stop();
  rmSync(folder, { recursive: true, force: true });
});

const serve = async (size: number, port?: number) =>
  (server = await TestServer.start(randomBytes(size), port));

/** The file that all tests fetch. */
const file = (fileSize = server.content.length) => ({
  url: server.url,
  fileSize,
  fileName: 'film.mp4',
  filePath: folder,
});

/**
 * A process of its own can be killed without any chance to tidy up, which an engine inside the
 * test process can't.
 */
function spawnDownload(params: ReturnType<typeof file>) {
  const script = fileURLToPath(new URL('testChild.ts', import.meta.url));
  return spawn(process.execPath, ['--import', 'tsx', script, JSON.stringify(params)]);
}

/**
 * Has no limit of its own: if the condition never comes true, the timeout of the test ends it.
 */
async function until(isSo: () => boolean): Promise<void> {
  while (!isSo()) await wait(10);
}

/** By the first request of each connection: what follows asks once more for a part of it. */
function bytesAsked(): number {
  // Both ends of a range are included, hence the one more: 0-1048575 are 1048576 bytes. A request
  // without a range would throw here.
  return server.requests.slice(0, 4).reduce((bytes, { range }) => {
    const [, from, to] = /(\d+)-(\d+)/.exec(range!)!;
    return bytes + Number(to) + 1 - Number(from);
  }, 0);
}

function expectWholeAndAlone(): void {
  expect(readFileSync(path.join(folder, 'film.mp4')).equals(server.content)).toBe(true);
  expect(readdirSync(folder)).toEqual(['film.mp4']);
}

// The sizes lie on both sides of 1 MiB, up to which no hash is expected. The request counts are
// lower bounds, because a connection that is done may ask for a part of another's run.
for (const { size, requests } of [
  { size: 1, requests: 1 },
  { size: MiB, requests: 1 },
  { size: MiB + 1, requests: 2 },
  { size: 12 * MiB, requests: 4 },
  { size: 100 * MiB, requests: 6 },
])
  test(`a file of ${size} bytes arrives whole, and alone`, async () => {
    await serve(size);
    const { finish } = await host.start(file());
    const { errCode, content } = await finish;
    expect(errCode).toBe(0);
    expectWholeAndAlone();
    expect(server.requests.length).toBeGreaterThanOrEqual(requests);
    // What has several blocks was read back while they came.
    expect(content?.sha1).toBe(size > MiB ? hash('sha1', server.content) : undefined);
  });

test('a package of unknown size begins anew after a break', async () => {
  await serve(3 * MiB);
  // A fault that returns true has answered the request itself; with false the server answers as
  // usual. The request in hand is already counted in `requests`.
  server.fault = (response, request) => {
    if (server.requests.length > 1) return false;
    expect(request.headers.range).toBeUndefined();
    // Zeros instead of the random content: if any of them survived the new beginning, the
    // comparison at the end would fail.
    response.write(Buffer.alloc(2 * MiB), () => response.destroy());
    return true;
  };
  const { finish } = await host.start(file(0));
  expect(await finish).toMatchObject({ errCode: 0 });
  expectWholeAndAlone();
});

test('a server that its address does not reach is found by its name', async () => {
  await serve(2 * MiB);
  const url = server.url.replace('127.0.0.1', 'localhost');
  const { finish } = await host.start({ ...file(), url, ip: '127.0.0.2' });
  expect(await finish).toMatchObject({ errCode: 0 });
  expectWholeAndAlone();
});

/** Only what isn't on the disk yet is fetched, and at most a block of each connection for a second time. */
async function expectToGoOn(size: number): Promise<void> {
  // Counts the allocated space in units of 512 bytes, not the length: several connections write at
  // distant positions, so the file can be long and still have holes.
  const written = statSync(path.join(folder, 'film.mp4.hbdl')).blocks * 512;
  expect(written).toBeGreaterThan(0);
  // Forgets the requests of the first run, so that `bytesAsked` sees only those of the second.
  server.requests.length = 0;
  server.bytesPerSecond = Number.POSITIVE_INFINITY;
  const { finish } = await host.start(file());
  expect(await finish).toMatchObject({ errCode: 0 });
  expectWholeAndAlone();
  // Four connections may each repeat a block of 2 MiB. With 16 of 40 MiB on the disk, up to 24 + 8
  // = 32 MiB may be asked for.
  expect(bytesAsked()).toBeLessThanOrEqual(size - written + 4 * 2 * MiB);
}

test('a stopped download goes on with what is missing', async () => {
  await serve(40 * MiB);
  server.bytesPerSecond = 20 * MiB;
  const { taskId } = await host.start(file());
  await until(() => server.sent > 15 * MiB);
  await host.engine.stopTask(taskId);
  const files = readdirSync(folder);
  const { mtimeMs } = statSync(path.join(folder, 'film.mp4.hbdl'));
  expect(files).toEqual(['film.mp4.hbdl', 'film.mp4v1.hbcfg', 'film.mp4v1.hbmeta']);
  // Nothing may be written once `stopTask` has settled, so the time of the last change has to stay
  // the same.
  await wait(200);
  expect(statSync(path.join(folder, 'film.mp4.hbdl')).mtimeMs).toBe(mtimeMs);

  await expectToGoOn(40 * MiB);
});

test('a stop while the whole file is read back keeps it', async () => {
  await serve(40 * MiB);
  // This reader never comes to an end by itself: `whole` only fails at the abort. So the stop
  // surely arrives while the output waits for the reading, with all bytes written but nothing
  // placed. The replacement holds for one call, and the second run reads for real.
  const reading = new Promise<void>(begin =>
    vi.spyOn(host.threads, 'hashGrowing').mockImplementationOnce((_file, { signal }) => ({
      reach: bytes => bytes === Infinity && begin(),
      whole: new Promise((_, stop) => signal!.addEventListener('abort', stop)),
    })),
  );
  const { taskId } = await host.start(file());
  await reading;
  await host.engine.stopTask(taskId);
  await expectToGoOn(40 * MiB);
});

test('a stop before the first whole block leaves nothing', async () => {
  await serve(40 * MiB);
  server.bytesPerSecond = MiB;
  const { taskId } = await host.start(file());
  // Little more than 1 MiB has been sent, less than one block of 2 MiB. With no block finished,
  // closing removes the data, the table and the header.
  await until(() => server.sent > MiB);
  await host.engine.stopTask(taskId);
  expect(readdirSync(folder)).toEqual([]);
});

test('a process that is killed loses no more than a block of each connection', async () => {
  await serve(64 * MiB);
  server.bytesPerSecond = 20 * MiB;
  const child = spawnDownload(file());
  await until(() => server.sent > 32 * MiB);
  // SIGKILL can't be caught, so the second run finds only what the writes had brought into the
  // files by then.
  child.kill('SIGKILL');
  await once(child, 'exit');
  await expectToGoOn(64 * MiB);
});

test('two engines never write the same file', async () => {
  await serve(8 * MiB);
  server.bytesPerSecond = 2 * MiB;
  const other = await new TestHost().init();
  const { finish } = await host.start(file());
  // The claim on the data file fails before anything is opened or removed, so the loser can't
  // clean away the files of the winner. That the first download still arrives whole shows it.
  await expect(other.start(file())).rejects.toMatchObject({ code: 'EBUSY' });
  await other.engine.fini();
  server.bytesPerSecond = Number.POSITIVE_INFINITY;
  expect(await finish).toMatchObject({ errCode: 0 });
  expectWholeAndAlone();
});

// The same port is needed, as the download keeps its URL. The new server starts with an empty list
// of requests, so the check below sees only what was asked after the break. 32 MiB in four runs
// begin at 0, 8, 16 and 24 MiB, and none of these starts may come again.
test('a server that comes back is asked for the next byte', async () => {
  await serve(32 * MiB, lastingPort);
  server.bytesPerSecond = 10 * MiB;
  const { finish } = await host.start(file());
  await until(() => server.sent > 8 * MiB);
  await server.stop();
  await wait(700);
  server = await TestServer.start(server.content, lastingPort);
  expect(await finish).toMatchObject({ errCode: 0 });
  expectWholeAndAlone();
  // None of the four runs began anew.
  for (const { range } of server.requests) expect(range).not.toMatch(/^bytes=(0|8388608|16777216|25165824)-/);
});

test('a dead link lets what is under way come to its end', async () => {
  await serve(16 * MiB);
  // The first request is slow and the next three are fast. From the fifth on the link is dead, so
  // the fast ones are refused when they ask for more, while the slow one has to finish its run.
  server.fault = response => {
    const count = server.requests.length;
    server.bytesPerSecond = count === 1 ? 2 * MiB : Number.POSITIVE_INFINITY;
    if (count > 4) response.writeHead(403).end();
    return count > 4;
  };
  const { finish } = await host.start(file());
  expect(await finish).toMatchObject({ errCode: 0 });
  // Whoever was done first asked for a part of the slow run.
  expect(server.requests.length).toBeGreaterThan(4);
  expectWholeAndAlone();
});

test('a dead link and a broken connection end a download', async () => {
  await serve(16 * MiB, lastingPort);
  server.bytesPerSecond = 8 * MiB;
  const { finish } = await host.start(file());
  await until(() => server.sent > 6 * MiB);
  // Unlike in the test before, this breaks every connection, and each new request gets 403.
  // Nothing is under way any more that could still bring the rest, so the status becomes the
  // result.
  await server.stop();
  server = await TestServer.start(server.content, lastingPort);
  server.fault = response => {
    response.writeHead(403).end();
    return true;
  };
  expect(await finish).toMatchObject({ errCode: 403 });
});

test.each([
  { seconds: 10, errCode: 0, files: ['film.mp4'] },
  { seconds: 30, errCode: 502, files: [] },
])('a server that answers something else for $seconds s ends with $errCode', async ({ seconds, ...end }) => {
  await serve(4 * MiB);
  // Only timeouts are faked. The interval below stays real and moves them on by 50 ms every 5 ms,
  // so 30 s pass in about 3.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const clock = setInterval(() => vi.advanceTimersByTime(50), 5);
  host.rejection = 'range_mismatch';
  // Set after the timers are faked, so these seconds are counted on the same fast clock as the
  // waiting of the engine.
  setTimeout(() => {
    host.rejection = undefined;
  }, seconds * 1000);
  const { finish } = await host.start(file());
  const { errCode } = await finish;
  // Stops before the real timers return, because it drives the fake ones.
  clearInterval(clock);
  vi.useRealTimers();
  expect({ errCode, files: readdirSync(folder) }).toEqual(end);
});

test('what lies at the target stays untouched', async () => {
  await serve(8 * MiB);
  server.bytesPerSecond = 4 * MiB;
  const { finish } = await host.start(file());
  await until(() => server.sent > MiB);
  // The target was free at the start and is taken while the bytes arrive, so only the placing at
  // the end can notice it.
  writeFileSync(path.join(folder, 'film.mp4'), 'mine');
  expect(await finish).toMatchObject({ errCode: 30501 });
  expect(readFileSync(path.join(folder, 'film.mp4'), 'utf8')).toBe('mine');
});

test('a folder that disappears ends its downloads', async () => {
  await serve(64 * MiB);
  server.bytesPerSecond = MiB;
  const { finish } = await host.start(file());
  await until(() => server.sent > MiB);
  rmSync(folder, { recursive: true });
  // An open file can still be written after its name is gone, so it is the regular look at the
  // path that notices. At 1 MiB per second the download would otherwise go on for about a minute.
  expect(await finish).toMatchObject({ errCode: -1, errMsg: expect.stringMatching(/^ENOENT/) });
});

// One size below and one above 1 MiB, as small files take another way to the disk than those with
// a checkpoint.
for (const size of [1000, 4 * MiB]) {
  test(`a guarded download of ${size} bytes keeps the replaced file until it is told to remove it`, async () => {
    await serve(size);
    const target = path.join(folder, 'film.mp4');
    writeFileSync(target, 'old');
    const capture = await host.engine.captureDownloadTarget(target);
    const { finish } = await host.start(file(), all => host.engine.createGuardedDownloadTask(all, capture));
    const { errCode, recoveryPath } = await finish;
    expect(errCode).toBe(0);
    expect(readFileSync(recoveryPath!, 'utf8')).toBe('old');
    // The old file lies in a recovery folder until then; only after this call can the target be
    // alone.
    await host.engine.removeDownloadRecovery(recoveryPath!);
    expectWholeAndAlone();
  });

  test(`a guarded download of ${size} bytes replaces no other file`, async () => {
    await serve(size);
    const target = path.join(folder, 'film.mp4');
    writeFileSync(target, 'old');
    const capture = await host.engine.captureDownloadTarget(target);
    // Writes into the same file and with the same length, so neither inode nor size gives the
    // change away; of the captured version, the times have to.
    writeFileSync(target, 'new');
    const { finish } = await host.start(file(), all => host.engine.createGuardedDownloadTask(all, capture));
    expect(await finish).toMatchObject({ errCode: 30501 });
    expect(readFileSync(target, 'utf8')).toBe('new');
  });
}

test('files that a dead process has left behind go when their folder is first used', async () => {
  await serve(2 * MiB);
  server.bytesPerSecond = 4 * MiB;
  const child = spawnDownload(file(0));
  // Waits only for the first file to appear, so the kill comes while the download is unfinished.
  // Its size is unknown to the engine, as in the second download.
  await until(() => readdirSync(folder).length > 0);
  child.kill('SIGKILL');
  await once(child, 'exit');
  const { finish } = await host.start(file(0));
  expect(await finish).toMatchObject({ errCode: 0 });
  expectWholeAndAlone();
});
