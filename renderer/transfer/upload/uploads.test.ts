import { appendFileSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { SafeBoxClient } from '../../../cloud/client/SafeBoxClient';
import { uploadFile } from '../../../cloud/client/uploadFile';
import type { Fault } from '../../../cloud/control/Faults';
import type { LoggedRequest } from '../../../cloud/control/RequestLog';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import type { DiskItem } from '../../../common/diskItem';
import { uploadPaths } from '../../../common/wire/uploadServer';
import { openTestTransferPage } from '../../../e2e/testTransferPage';
import { ApiError } from '../../foundation/errors';

let cloud: TestCloud;
let page: Awaited<ReturnType<typeof openTestTransferPage>>;
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(async () => {
  page = await openTestTransferPage(cloud);
});
afterEach(async () => {
  await page.drive.user.control('POST', 'reset');
  await page.stop();
});
afterAll(() => cloud.stop());

const refuse = (name: string, fault: Fault) =>
  page.drive.user.control('PUT', 'faults', [{ match: { name }, ...fault }]);
const heal = () => page.drive.user.control('PUT', 'faults', []);
const log = async () => (await page.drive.user.control('GET', 'log')) as LoggedRequest[];

test.each([
  { when: 'before the service has listed what it was', fault: { held: true } as const, meanwhile: () => {} },
  { when: 'after a restart', fault: { hang: true } as const, meanwhile: () => page.restartKilled() },
  {
    when: 'after the service has listed what it was',
    fault: { held: true } as const,
    async meanwhile() {
      await heal();
      await expect.poll(page.contents).toEqual({ 'known.txt': 'old' });
    },
  },
])('a paused upload sends what the file holds when it goes on $when', async ({ fault, meanwhile }) => {
  const known = page.file('known.txt', 'old');
  await page.upload(known);
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  await page.disk.remove(await page.items());
  page.transfers.clearAllCompleted();

  await refuse('DiskFileUpload', fault);
  await page.upload(known);
  await expect.poll(() => page.drive.calls.filter(call => call === 'DiskFileUpload')).toHaveLength(2);
  await page.transfers.pauseAll('upload');
  writeFileSync(known, 'new');
  await meanwhile();
  await heal();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  const underWay = async () => (await log()).filter(({ status }) => status === undefined);
  await expect.poll(underWay).toEqual([]);
  expect(await page.contents()).toEqual({ 'known.txt': 'new' });
  expect(page.rows()).toHaveLength(1);
});

test('what is edited in a pause goes up, though the service has listed it while its permission was renewed', async () => {
  const { user } = page.drive;
  const mine = page.file('mine.txt', 'old');
  const sending = { path: uploadPaths.whole };
  await user.control('PUT', 'faults', [{ match: sending, held: true, times: 1 }]);
  await page.upload(mine);
  await expect.poll(async () => (await log()).some(({ path }) => path === sending.path)).toBe(true);
  await uploadFile(user, { folder: user.main, name: 'known.txt', content: Buffer.from('old') });
  await user.control('POST', 'expire-grants');
  page.drive.calls.length = 0;
  await refuse('DiskFileUpload', { held: true });
  await expect.poll(() => page.drive.calls).toContain('DiskFileUpload');
  await page.transfers.pauseAll('upload');
  writeFileSync(mine, 'new');
  await heal();
  await expect.poll(page.contents).toEqual({ 'known.txt': 'old', 'mine.txt': 'old' });
  await page.transfers.startAll('upload');
  await expect.poll(page.contents).toEqual({ 'known.txt': 'old', 'mine.txt': 'new' });
  await expect.poll(() => page.statuses()).toEqual({ 'mine.txt': 'completed' });
});

test.each([
  { when: 'before', order: ['other', 'mine'] },
  { when: 'since', order: ['mine', 'other'] },
])('an edited file replaces nothing that another upload has brought $when', async ({ order }) => {
  await page.upload(page.file('known.txt', 'old'));
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  for (const folder of order) {
    page.transfers.clearAllCompleted();
    if (folder === 'mine') await page.drive.loseAnswer('DiskFileUpload');
    await page.upload(page.file('a.txt', 'old', folder));
    await expect.poll(() => page.rows().at(-1)!.status).toBe(folder === 'mine' ? 'failed' : 'completed');
  }
  page.file('a.txt', 'new', 'mine');
  await page.transfers.startAll('upload');
  await expect.poll(() => page.rows().every(({ status }) => status === 'completed')).toBe(true);
  expect(await page.contents()).toEqual({ 'known.txt': 'old', 'a.txt': 'old', 'a(1).txt': 'new' });
});

test('what the service does only after its upload has brought a newer text takes nothing away', async () => {
  await page.upload(page.file('known.txt', 'old'), page.file('there.txt', 'first'));
  const statuses = () => page.rows().map(({ status }) => status);
  await expect.poll(statuses).toEqual(Array(2).fill('completed'));
  const late: (() => Promise<unknown>)[] = [];
  let giveUp = () => {};
  const patience = new Promise<void>(resolve => {
    giveUp = resolve;
  });
  page.drive.beforeCall = async (command, send) => {
    if (command !== 'DiskFileUpload' || late.length === 3) return;
    late.push(send);
    await patience;
    throw new ApiError({ status: 0, url: command });
  };
  for (const [at, name] of ['others.txt', 'mine.txt', 'there.txt'].entries()) {
    await (name === 'there.txt' ? page.replace : page.upload)(page.file(name, 'old'));
    await expect.poll(() => late).toHaveLength(at + 1);
  }
  await page.transfers.pauseAll('upload');
  for (const name of ['others.txt', 'mine.txt', 'there.txt']) page.file(name, `new ${name}`);
  // Another machine brings the same.
  const { user } = page.drive;
  await uploadFile(user, { folder: user.main, name: 'mine(2).txt', content: Buffer.from('old') });
  await page.transfers.startAll('upload');
  giveUp();
  await expect.poll(statuses).toEqual(Array(5).fill('completed'));
  await page.upload(page.file('others.txt', 'old', 'other'));
  await expect.poll(statuses).toEqual(Array(6).fill('completed'));

  const answers = await Promise.all(late.map(carryOut => carryOut()));
  expect(JSON.stringify(answers).match(/108388/g)).toHaveLength(3);
  await expect.poll(page.contents).toEqual({
    'known.txt': 'old',
    'mine.txt': 'new mine.txt',
    'mine(2).txt': 'old',
    'others.txt': 'new others.txt',
    // Another upload has brought this.
    'others(1).txt': 'old',
    'there.txt': 'new there.txt',
  });
  await expect.poll(statuses).toEqual(Array(6).fill('completed'));
});

test.each([
  { when: 'after a newer upload', later: [] },
  {
    when: 'while a newer upload is on its way',
    later: [{ match: { path: uploadPaths.commit }, delayMs: 8000, times: 1 }],
  },
])('what the service takes over after a kill, $when, does not stay beside that', async ({ later }) => {
  const mine = page.file('mine.txt', 'old');
  const commit = { match: { path: uploadPaths.commit }, delayMs: 5000, anyway: true, times: 1 };
  await page.drive.user.control('PUT', 'faults', [commit, ...later]);
  await page.upload(mine);
  const commits = async () => (await log()).filter(({ path }) => path === uploadPaths.commit);
  await expect.poll(commits).toHaveLength(1);
  page.restartKilled();
  writeFileSync(mine, 'new');
  await page.transfers.retryUpload(ownRow());
  await expect.poll(() => page.statuses()).toEqual({ 'mine.txt': 'completed' });
  await expect.poll(async () => (await commits())[0]!.status).toBeDefined();
  await expect.poll(page.contents).toEqual({ 'mine.txt': 'new' });
});

const ownRow = () => page.rows()[0]!.id;

test.each([
  {
    when: 'all are started',
    stop: () => page.transfers.pauseAll('upload'),
    goOn: () => page.transfers.startAll('upload'),
  },
  {
    when: 'its row goes on',
    stop: () => page.transfers.pauseAll('upload'),
    goOn: () => page.transfers.resume(ownRow(), 'upload'),
  },
  {
    when: 'its row is tried again after a kill',
    stop: () => page.restartKilled(),
    goOn: () => page.transfers.retryUpload(ownRow()),
  },
])(
  'what the service has got unheard is replaced by what the file holds when $when',
  async ({ stop, goOn }) => {
    const mine = page.file('mine.txt', 'old');
    const unheard = [{ match: { path: uploadPaths.commit }, after: true, hang: true }];
    await page.drive.user.control('PUT', 'faults', unheard);
    await page.upload(mine);
    await expect.poll(page.contents).toEqual({ 'mine.txt': 'old' });
    await stop();
    writeFileSync(mine, 'new');
    await heal();
    await goOn();
    await expect.poll(() => page.statuses()).toEqual({ 'mine.txt': 'completed' });
    expect(await page.contents()).toEqual({ 'mine.txt': 'new' });
  },
);

test('an upload for which nobody can be asked says why', async () => {
  await refuse('DiskFileUpload', { drop: true });
  await page.upload(page.file('a.txt', 'a'));
  await expect.poll(() => page.row('a.txt')!.errorMessage).toBe('网络不可用，请检查网络连接');
});

test('the list never shows the whole name of what goes into the safe box', async () => {
  await page.drive.user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(page.drive.user).setUp('open sesame');
  const shown = new Set<string>();
  const look = () => {
    for (const { name, localFilePath } of page.rows()) shown.add(name + localFilePath);
    return page.rows()[0]?.status;
  };
  await page.transfers.addUpload({
    filePaths: [page.file('m😀 diary.txt', 'secret')],
    pdirKey: box.main,
    ppdirKey: '',
    targetPath: '保险箱',
    safeToken: box.token,
  });
  await expect.poll(look, { interval: 1 }).toBe('completed');
  expect([...shown]).toEqual(['m😀***ry.txt']);
  expect(await box.names()).toEqual(['m😀 diary.txt']);
});

test('an upload that has only just ended is not named again when its folder moves into the safe box', async () => {
  const { store, transfers } = page;
  const hasMoved = new Promise(resolve => {
    const stop = store.subscribe(() => {
      const [row] = page.rows();
      if (row?.status !== 'done') return;
      stop();
      // Its end is on the way to the list.
      setTimeout(() => {
        transfers.maskUploads([row.targetDirKey!]);
        setTimeout(resolve, 100);
      }, 20);
    });
  });
  await page.upload(page.file('diary.txt', 'secret'));
  await hasMoved;
  expect(page.statuses()).toEqual({ 'di***ry.txt': 'completed' });
});

const slow = () =>
  page.drive.user.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 200_000 }]);

async function keepBoth(source: string): Promise<void> {
  const { user } = page.drive;
  await uploadFile(user, { folder: user.main, name: path.basename(source), content: Buffer.alloc(0) });
  await page.upload(source);
}

test.each([
  { when: 'in time', pause: (paused: Promise<void>) => paused },
  // The host hasn't answered yet.
  { when: 'on a busy machine', pause: () => {} },
])(
  'before the page is loaded anew $when uploads are paused, but saved edits go on by themselves',
  async ({ pause }) => {
    await page.stop();
    page = await openTestTransferPage(cloud);
    await slow();
    await page.upload(page.file('b.txt', 'other'.repeat(200_000)));
    await page.transfers.addUpload({
      filePaths: [page.file('a.txt', 'saved'.repeat(200_000))],
      pdirKey: page.drive.user.main,
      ppdirKey: '',
      targetPath: 'a.txt',
      fileExistOption: 1,
      nativeEditFileId: 'a',
    });
    await expect.poll(() => page.statuses()).toEqual({ 'b.txt': 'running', 'a.txt': 'running' });
    const paused = page.transfers.pauseForReload();
    await pause(paused);
    page.transfers.prepareUnload();
    expect(page.statuses()).toEqual({ 'b.txt': 'paused', 'a.txt': 'running' });
  },
);

/** What was asked is done at once, and its answer comes late. */
const late = { after: true, held: true } as const;
const remove = (taskId: string) => page.transfers.removeTask(taskId, 'upload');
const commit = { path: uploadPaths.commit };
const question = { name: 'DiskFileUpload' };

test.each([
  { when: 'the service takes it over', match: commit, fault: late, isThere: true, remove },
  { when: 'the service refuses it', match: commit, fault: { held: true, retcode: 1 } as const, remove },
  { when: 'the service knows its content', match: question, fault: late, isThere: true, remove },
  {
    when: 'all are canceled',
    match: commit,
    fault: late,
    isThere: true,
    remove: () => page.transfers.cancelAll('upload'),
  },
  {
    when: 'it is paused too late',
    match: commit,
    fault: late,
    isThere: true,
    remove: async (taskId: string) => {
      await page.transfers.pauseAll('upload');
      await remove(taskId);
    },
  },
])('an upload that is deleted while $when has a row if it is in the drive', async testCase => {
  const { match, fault, isThere = false, remove } = testCase;
  const source = page.file('a.txt', 'a');
  if (match === question) {
    await page.upload(source);
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    await page.disk.remove(await page.items());
    page.transfers.clearAllCompleted();
  }
  await page.drive.user.control('POST', 'reset');
  await page.drive.user.control('PUT', 'faults', [{ match, ...fault }]);
  const [task] = await page.upload(source);
  const asked = 'path' in match ? match.path : match.name;
  await expect.poll(async () => (await log()).some(({ path }) => path.endsWith(asked))).toBe(true);
  const removed = remove(task!.id);
  await heal();
  await removed;
  await expect.poll(() => page.statuses()).toEqual(isThere ? { 'a.txt': 'completed' } : {});
  expect(await page.contents()).toEqual(isThere ? { 'a.txt': 'a' } : {});
});

test('a grant that the service calls void is renewed once', async () => {
  await page.drive.user.control('PUT', 'faults', [
    { match: { path: uploadPaths.whole }, fields: { ret: 108388 } },
  ]);
  await page.upload(page.file('a.txt', 'a'));
  await expect.poll(() => page.row('a.txt')?.errorMessage).toBe('上传凭证过期');
  expect(page.drive.calls.filter(call => call === 'DiskFileUpload')).toHaveLength(2);
});

test('a file whose grants run out while it waits for its turn arrives all the same', async () => {
  const refused = { match: { path: uploadPaths.whole }, fields: { ret: 108388 }, times: 3 };
  await page.drive.user.control('PUT', 'faults', [refused]);
  const now = performance.now.bind(performance);
  let waited = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + (waited += 61_000));
  onTestFinished(() => clock.mockRestore());
  await page.upload(page.file('a.txt', 'a'));
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
});

test('an upload that is deleted while it runs is reported as given up', async () => {
  await slow();
  const [task] = await page.upload(page.file('a.txt', 'a'.repeat(900_000)));
  await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
  await remove(task!.id);
  expect([page.rows(), page.givenUp]).toEqual([[], ['remove']]);
});

test('an upload that has come while its row still showed it moving is not deleted from the list', async () => {
  const [task] = await page.upload(page.file('a.txt', 'a'));
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  await page.transfers.removeTask(task!.id, 'upload', 'running');
  expect(page.statuses()).toEqual({ 'a.txt': 'completed' });
  await remove(task!.id);
  expect(page.statuses()).toEqual({});
});

test.each<{ what: string; take(made: DiskItem, chosen: DiskItem): Promise<void> }>([
  {
    what: 'moved into the safe box',
    async take(made) {
      await page.drive.user.ask('/vip', { method: 'POST', body: 'offer=member' });
      const box = await new SafeBoxClient(page.drive.user).setUp('open sesame');
      await box.moveIn([], [made.key]);
    },
  },
  { what: 'deleted with the chosen one', take: (_, chosen) => page.disk.remove([chosen]) },
])('a folder that somebody has $what is not made anew for files that were paused', async ({ take }) => {
  const { main } = page.drive.user;
  const chosen = await page.disk.createFolder(main, 'Work');
  await slow();
  const source = path.dirname(page.file('a.txt', 'a'.repeat(900_000)));
  const place = { pdirKey: chosen.key, ppdirKey: main, targetPath: 'Harbel/Work' };
  await page.transfers.addUpload({ filePaths: [source], ...place });
  await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
  await page.transfers.pauseAll('upload');
  const [made] = await page.disk.queryDirContent(chosen.key);
  await take(made!, chosen);
  await heal();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.row('a.txt')!.errorMessage).toBe('目标文件夹已被删除或移入保险箱');
  const left = (await page.items()).map(({ key }) => page.disk.queryDirContent(key));
  expect((await Promise.all(left)).flat()).toEqual([]);
});

test('a folder that is deleted while its files are on their way is made anew for them', async () => {
  const names = Array.from({ length: 12 }, (_, at) => `${at}.txt`);
  const source = path.dirname(names.map(name => page.file(name, name.repeat(30_000))).at(-1)!);
  await slow();
  await page.upload(source);
  await expect.poll(() => page.rows().filter(({ loadedBytes }) => loadedBytes > 0).length).toBeGreaterThan(1);
  await page.disk.remove(await page.items());
  await heal();
  const all = (status: string) => Object.fromEntries(names.map(name => [name, status]));
  await expect.poll(() => page.statuses()).toEqual(all('completed'));
});

test.each([
  {
    when: 'still grows',
    change: (source: string, times: number) => times < 3 && appendFileSync(source, ` and ${times}`),
    there: 'first and 1 and 2',
  },
  {
    when: 'has been written anew',
    change: (source: string, times: number) => times === 1 && writeFileSync(source, 'other'),
    there: 'other',
  },
  {
    when: 'has shrunk',
    change: (source: string, times: number) => times === 1 && writeFileSync(source, ''),
    there: '',
  },
])('a file that $when since it was hashed is there as it is in the end', async ({ change, there }) => {
  const source = page.file('log.txt', 'first');
  let times = 0;
  page.drive.beforeCall = command => {
    if (command === 'DiskFileUpload') change(source, ++times);
  };
  await page.upload(source);
  await expect.poll(() => page.statuses()).toEqual({ 'log.txt': 'completed' });
  expect(await page.contents()).toEqual({ 'log.txt': there });
});

test('a file that is still being copied is there whole', async () => {
  const film = page.file('film.bin', 'begin');
  setTimeout(() => appendFileSync(film, ' and end'), 300);
  await page.upload(film);
  await expect.poll(() => page.statuses()).toEqual({ 'film.bin': 'completed' });
  expect(await page.contents()).toEqual({ 'film.bin': 'begin and end' });
});

test('a file that is copied from a slow drive is there whole, also when its time is ahead of the clock', async () => {
  const film = page.file('film.bin', '');
  await wait(200);
  appendFileSync(film, 'begin');
  const ahead = Date.now() / 1000 + 3600;
  utimesSync(film, ahead, ahead);
  setTimeout(() => appendFileSync(film, ' and end'), 2000);
  await page.upload(film);
  await expect.poll(() => page.statuses()).toEqual({ 'film.bin': 'completed' });
  expect(await page.contents()).toEqual({ 'film.bin': 'begin and end' });
});

test('a file whose copy stops for a while after its first blocks is there whole', async () => {
  const blocks = 'a'.repeat(64 * 1024);
  const film = page.file('film.bin', blocks);
  setTimeout(() => appendFileSync(film, 'end'), 1500);
  await page.upload(film);
  await expect.poll(() => page.statuses()).toEqual({ 'film.bin': 'completed' });
  expect(await page.contents()).toEqual({ 'film.bin': `${blocks}end` });
});

test('a large file that is saved while its paused upload goes on is there as it is then', async () => {
  const rest = 'a'.repeat(5 * 1024 * 1024);
  const large = page.file('a.bin', `old${rest}`);
  const [first, second] = [0, 1].map(block => uploadPaths.slice + block);
  await page.drive.user.control('PUT', 'faults', [{ match: { path: second }, held: true }]);
  await page.upload(large);
  const isKept = async () => (await log()).some(({ path, status }) => path === first && status === 200);
  await expect.poll(isKept).toBe(true);
  await page.transfers.pauseAll('upload');
  await heal();
  const answer = page.drive.holdUp('DiskFileUpload');
  await page.transfers.startAll('upload');
  await expect.poll(answer.isHeld).toBe(true);
  writeFileSync(large, `new${rest}`);
  answer.release();
  await expect.poll(() => page.statuses()).toEqual({ 'a.bin': 'completed' });
  expect((await page.contents())['a.bin']!.slice(0, 3)).toBe('new');
});

test('a file that is saved while its upload waits for the end of the paused one is there as it is then', async () => {
  const rest = 'a'.repeat(1024 * 1024);
  const saved = page.file('a.bin', `old${rest}`);
  const { commit: path } = uploadPaths;
  await page.drive.user.control('PUT', 'faults', [{ match: { path }, held: true }]);
  await page.upload(saved);
  await expect.poll(async () => (await log()).some(request => request.path === path)).toBe(true);
  await page.transfers.pauseAll('upload');
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual({ 'a.bin': 'running' });
  writeFileSync(saved, `new${rest}`);
  await heal();
  await expect.poll(() => page.statuses()).toEqual({ 'a.bin': 'completed' });
  expect((await page.contents())['a.bin']!.slice(0, 3)).toBe('new');
});

test('a file that the drive knows is there as it is now when it changes while the service is asked', async () => {
  const known = page.file('known.txt', 'old');
  await page.upload(known);
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  await page.disk.remove(await page.items());
  page.transfers.clearAllCompleted();
  let isAsked = false;
  page.drive.beforeCall = command => {
    if (command !== 'DiskFileUpload' || isAsked) return;
    isAsked = true;
    writeFileSync(known, 'new');
  };
  await page.upload(known);
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  expect(await page.contents()).toEqual({ 'known.txt': 'new' });
});

test.each([
  { what: 'a small file', times: 1, add: () => page.upload },
  { what: 'a small file that replaces another', times: 1, add: () => page.replace },
  { what: 'a large file', times: 100_000, add: () => page.upload },
  {
    what: 'a small file beside another',
    times: 1,
    add: () => keepBoth,
    there: { 'a.txt': '', 'a(1).txt': 'new' },
  },
])(
  '$what is there as it is now when it changes while the service takes it over',
  async ({ times, add, there = { 'a.txt': 'new' } }) => {
    await page.drive.user.control('PUT', 'faults', [{ match: commit, held: true, times: 1 }]);
    const source = page.file('a.txt', 'old'.repeat(times));
    await add()(source);
    await expect.poll(async () => (await log()).some(({ path }) => path === commit.path)).toBe(true);
    writeFileSync(source, 'new');
    await heal();
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    expect(await page.contents()).toEqual(there);
  },
);

test.each([
  { wanted: 'start of all', tryAgain: () => page.transfers.startAll('upload') },
  { wanted: 'own retry', tryAgain: () => void page.transfers.retryUpload(page.row('a.txt')!.id) },
])(
  'a kill while taken names are looked for loses no upload: its $wanted asks again',
  async ({ tryAgain }) => {
    await page.upload(page.file('a.txt', 'old'));
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    page.transfers.clearAllCompleted();
    const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
    const answered = page.drive.holdUp('DiskDirFileInfoList');
    void page.transfers.addCheckedUpload({ ...place, filePaths: [page.file('a.txt', 'new')] });
    expect(page.store.getState().transfer.pendingUploadCount).toBe(1);
    page.restartKilled();
    answered.release();
    expect(page.statuses()).toEqual({ 'a.txt': 'failed' });

    await tryAgain();
    const question = () => page.transfers.nameQuestions.getOpen();
    await expect.poll(question).toMatchObject({ conflict: { fileName: 'a.txt' } });
    question()!.answer({ action: 'replace', applyAll: false });
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    expect(page.store.getState().transfer.pendingUploadCount).toBe(0);
    expect(await page.contents()).toEqual({ 'a.txt': 'new' });
  },
);

test.each([
  { when: 'taken names were looked for', add: 'addCheckedUpload' },
  { when: 'they were looked through', add: 'addUpload' },
] as const)(
  'dropped files that a kill cut off while $when stay selected when they start',
  async ({ add }) => {
    const filePaths = ['a.txt', 'b.txt', 'c.txt'].map(name => page.file(name, name));
    const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
    void page.transfers[add]({ ...place, filePaths });
    page.restartKilled();
    // A selection knows tasks by their journeys.
    const journeys = () =>
      Object.fromEntries(page.rows().map(({ id, name }) => [name, page.transfers.attempts.journeyOf(id)]));
    const before = journeys();
    await page.transfers.startSelected(Object.values(before));
    const completed = { 'a.txt': 'completed', 'b.txt': 'completed', 'c.txt': 'completed' };
    await expect.poll(() => page.statuses()).toEqual(completed);
    expect(journeys()).toEqual(before);
  },
);

test('after a kill nobody is asked about a folder that the upload has made itself', async () => {
  const photos = path.dirname(page.file('a.txt', 'a', 'photos'));
  await refuse('DiskFileUpload', { hang: true });
  const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: [photos] });
  page.writeLists();
  await expect.poll(() => page.items()).toMatchObject([{ name: 'photos' }]);
  page.restart();
  await heal();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
});

test('what has come before a kill is not sent a second time, though it has been moved since', async () => {
  const { main } = page.drive.user;
  const photos = path.dirname(page.file('a.txt', 'a', 'photos'));
  const place = { pdirKey: main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: [photos] });
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  // The lists were written last when the folder was taken.
  page.restart();
  const [made] = await page.items();
  await page.disk.move(await page.disk.queryDirContent(made!.key), made!.key, main);
  await page.disk.rename(made!, 'renamed');
  await page.transfers.startAll('upload');
  await expect.poll(() => page.rows().map(({ status }) => status)).toEqual(['completed']);
  expect((await page.items()).map(({ name }) => name).sort()).toEqual(['a.txt', 'renamed']);
  expect(await page.disk.queryDirContent(made!.key)).toEqual([]);
});
