/*
 * Downloads from a running test cloud while faults are set on it, and checks both what the reader
 * gets and how long links last. Most of the tests take a link from `makeLink`, set a fault through
 * the control interface and read with the function that `readerOf` built. The cloud and its demo
 * account are shared, so a reset follows each test.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { finished } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { harbelOrdiskClient as drive, type FileEntry } from '../common/wire/harbelOrdiskClient';
import { Clock } from './Clock';
import type { CloudClient } from './client/CloudClient';
import type { Fault } from './control/Faults';
import type { LoggedRequest } from './control/RequestLog';
import { openDatabase } from './store/database';
import { LinkTable } from './store/LinkTable';
import { demo, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
let user: CloudClient & { main: string };
beforeAll(async () => {
  cloud = await startTestCloud();
  user = await cloud.user(demo);
});
afterAll(() => cloud.stop());
afterEach(() => user.control('POST', 'reset'));

/** A file of some size in the demo account. */
async function findFile(): Promise<FileEntry> {
  // Only the folders directly below the main one are searched. The biggest file is chosen because
  // the tests need room for the range 100-5099 and for a transfer that can be slowed down.
  const list = async (dir_key: string) => user.call(drive.DiskDirFileInfoList, { dir_key, load_type: 1 });
  const folders = (await list(user.main)).DirItem_items;
  const pages = await Promise.all(folders.map(({ dir_key }) => list(dir_key)));
  return pages
    .flatMap(page => page.FileItem_items)
    .reduce((big, each) => (each.file_size > big.file_size ? each : big));
}

async function makeLink() {
  const file = await findFile();
  const { file_list } = await user.call(drive.DiskFileBatchDownload, { file_list: [file], download_type: 0 });
  return { sha: file.file_sha, size: file.file_size, get: readerOf(file_list[0]!) };
}

/** Answers what arrives, also when the connection breaks. */
function readerOf(link: { download_url?: string; cookie_name?: string; cookie_value?: string }) {
  // The connection goes to the local port, while the `host` header keeps the name from the link.
  const { host, pathname } = new URL(link.download_url!);
  const cookie = `${link.cookie_name}=${link.cookie_value}`;
  return async (range?: string) => {
    const headers = { host, cookie, ...(range && { range }) };
    const sent = request({ host: '127.0.0.1', port: cloud.port, path: pathname, headers }).end();
    const [response] = (await once(sent, 'response')) as [IncomingMessage];
    const parts: Buffer[] = [];
    response.on('data', part => parts.push(part));
    // A broken connection makes `finished` reject. That is an expected result here, which the
    // caller reads from `complete` and from the bytes that came so far.
    await finished(response).catch(() => {});
    const { statusCode: status, headers: answered, complete } = response;
    return { status, headers: answered, complete, bytes: Buffer.concat(parts) };
  };
}

/** Waits until so many downloads have begun since the log was cleared. */
const begun = (count: number) =>
  expect
    .poll(async () => {
      // A request counts once it has a status, so a test can go on knowing that the transfer was
      // accepted.
      const log = (await user.control('GET', 'log')) as LoggedRequest[];
      return log.filter(({ path, status }) => path.startsWith('/download/') && status).length;
    })
    .toBe(count);

/**
 * The list that is put replaces the one before, so a test's faults follow each other and don't add
 * up.
 */
const fault = (fault: Fault) => user.control('PUT', 'faults', [{ match: { path: '/download/' }, ...fault }]);

test('a transfer is spoiled in the ways in which real ones are', async () => {
  const { get, size } = await makeLink();
  const whole = (await get()).bytes;
  expect(whole.length).toBe(size);
  const range = 'bytes=100-5099';
  // The end of a range is included and that of `subarray` is not: both mean 5000 bytes.
  const part = whole.subarray(100, 5100);

  await fault({ cutAfter: 1234 });
  expect(await get(range)).toMatchObject({ complete: false, bytes: part.subarray(0, 1234) });
  const log = (await user.control('GET', 'log')) as LoggedRequest[];
  expect(log.at(-1)).toMatchObject({ range, status: 206, sent: 1234 });

  await fault({ range: 'shifted' });
  expect((await get(range)).headers['content-range']).toBe(`bytes 101-5100/${size}`);
  await fault({ range: 'ignored' });
  expect(await get(range)).toMatchObject({ status: 200, complete: true, bytes: whole });

  // Taken before the content is spoiled, because `spoilHead` writes the kind of fault into the
  // etag.
  const { etag } = (await makeLink().then(({ get }) => get(range))).headers;
  await fault({ content: 'other' });
  const other = await get(range);
  // `~byte` cut to eight bits is what `spoilBody` gets with its XOR: 0x41 becomes 0xbe either way.
  expect(other.bytes).toEqual(part.map(byte => ~byte));
  expect(other.headers.etag).not.toBe(etag);
  await fault({ content: 'longer' });
  expect((await get(range)).headers['content-range']).toBe(`bytes 100-5099/${size + 1}`);
  expect(await get()).toMatchObject({ complete: true, bytes: { length: size + 1 } });

  // `flow` sends pieces of at most 10,000 / 20 = 500 bytes, 50 ms apart. The last of 5000 bytes
  // thus leaves after some 450 ms, which is why 400 is the bound below.
  await fault({ bytesPerSecond: 10_000 });
  const started = Date.now();
  await get(range);
  expect(Date.now() - started).toBeGreaterThan(400);
  const slow = get();
  await wait(100);
  // `flow` looks at the fault again before each piece, so the transfer that is already running
  // loses its limit too.
  await user.control('PUT', 'faults', []);
  expect((await slow).complete, 'the line is free again').toBe(true);
});

test('connections are counted, stalled and dropped while they are under way', async () => {
  const { get } = await makeLink();
  await fault({ connections: 2, stall: true });
  const stalled = [get(), get()];
  // Both stalled downloads must hold their places before the third one asks, or it could take one
  // of them itself.
  await begun(2);
  expect((await get()).status).toBe(503);
  // The stalled answers had sent their head already, hence status 200 with no bytes and an
  // incomplete end.
  await fault({ drop: true });
  for (const answer of await Promise.all(stalled)) {
    expect(answer).toMatchObject({ status: 200, complete: false, bytes: { length: 0 } });
  }
});

test('a link is good for ten minutes after its last use', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-cloud-'));
  const db = openDatabase(folder);
  const clock = new Clock();
  const links = new LinkTable(db, clock);
  try {
    const id = links.add();
    // The second step is 18 minutes after the link was made but only 9 after its use. The third is
    // 11 after the last use, which is too long.
    for (const { minutes, isGood } of [
      { minutes: 9, isGood: true },
      { minutes: 9, isGood: true },
      { minutes: 11, isGood: false },
    ]) {
      clock.aheadMs += minutes * 60_000;
      // Asked before `use`, which starts the ten minutes anew.
      expect(links.isGood(id)).toBe(isGood);
      links.use(id);
    }
  } finally {
    db.close();
    rmSync(folder, { recursive: true });
  }
});

test('a film can be played for twelve hours, however long it was paused', async () => {
  const { file_id, file_size } = await findFile();
  const apply = async (file_id: string) => {
    const path = '/api/v3/transcode/cloud_play_apply';
    return JSON.parse((await user.ask(path, { method: 'POST', body: { file_id } })).body);
  };
  const { retcode, result } = await apply(file_id);
  expect([retcode, result.hd_video_exists]).toEqual([0, false]);
  const get = readerOf(result.origin_video_play_info);
  // Only `Date` is replaced. The real timers go on, as the requests need them.
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    // The hours add up to 1, 11 and 13 since the link was made. The use at 11 hours doesn't
    // prolong it, unlike that of a download link.
    for (const { hours, status } of [
      { hours: 1, status: 206 },
      { hours: 10, status: 206 },
      { hours: 2, status: 403 },
    ]) {
      vi.setSystemTime(Date.now() + hours * 60 * 60_000);
      expect((await get(`bytes=${file_size - 100}-`)).status).toBe(status);
    }
  } finally {
    vi.useRealTimers();
  }
  expect((await apply('gone')).retcode).toBe(1020);
});

test('a link dies at once or with its content; what is being sent comes to its end', async () => {
  const { get, size, sha } = await makeLink();
  // At twice its size per second the file takes about half a second, long enough for the links to
  // expire meanwhile.
  await fault({ bytesPerSecond: size * 2 });
  const slow = get();
  // If the links expired before this request was accepted, it would be refused itself.
  await begun(1);
  await user.control('POST', 'expire-links');
  expect((await get()).status).toBe(403);
  expect(await slow).toMatchObject({ complete: true, bytes: { length: size } });
  expect((await get()).status, 'the end of an answer brings none back').toBe(403);

  const again = await makeLink();
  // The link is still good, but its content is gone from the disk: 404 and not 403.
  rmSync(path.join(cloud.folder, 'blobs', sha.slice(0, 2), sha));
  expect((await again.get()).status).toBe(404);
});
