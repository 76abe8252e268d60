import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { downloadFile } from '../../../cloud/client/downloadFile';
import { SafeBoxClient } from '../../../cloud/client/SafeBoxClient';
import { uploadFile } from '../../../cloud/client/uploadFile';
import type { Fault } from '../../../cloud/control/Faults';
import type { LoggedRequest } from '../../../cloud/control/RequestLog';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { uploadPaths } from '../../../common/wire/uploadServer';
import { openTestTransferPage } from '../../../e2e/testTransferPage';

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
const slow = () =>
  page.drive.user.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 200_000 }]);
const heal = () => page.drive.user.control('PUT', 'faults', []);
const ownRow = () => page.rows()[0]!.id;

test.each([
  { what: 'runs', meanwhile: () => expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0) },
  { what: 'is paused', meanwhile: () => page.transfers.pauseAll('upload') },
  {
    what: 'was cut off by a kill',
    async meanwhile() {
      await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
      page.restartKilled();
    },
  },
  {
    what: 'is tried again by the next run',
    meanwhile: () => page.transfers.pauseAll('upload'),
    beforeRetry: () => page.restartKilled(),
  },
])('of two uploads that replace one file the later stays, though the older $what', async testCase => {
  const { meanwhile, beforeRetry = () => {} } = testCase;
  await page.upload(page.file('a.txt', 'oldest'));
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  page.transfers.clearAllCompleted();
  const older = page.file('a.txt', 'older'.repeat(200_000));
  const newer = page.file('a.txt', 'newer', 'other');
  await slow();
  const [task] = await page.replace(older);
  await meanwhile();
  await page.replace(newer);
  const rows = () => page.rows().map(({ status, errorMessage }) => errorMessage ?? status);
  const ended = ['已被较新的上传取代，重试将替换它', 'completed'];
  await expect.poll(rows).toEqual(ended);
  await heal();
  await page.transfers.startAll('upload');
  expect(rows()).toEqual(ended);
  expect(await page.contents()).toEqual({ 'a.txt': 'newer' });

  beforeRetry();
  await page.transfers.retryUpload(task!.id);
  await expect.poll(rows).toEqual(['completed', 'completed']);
  expect(await page.contents()).toEqual({ 'a.txt': 'older'.repeat(200_000) });
});

test('of many uploads that replace one file the one chosen last stays, though each older one arrives while it is on its way', async () => {
  await page.upload(page.file('a.txt', 'seen'));
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  page.transfers.clearAllCompleted();
  const older = ['first', 'second', 'third'];
  const questions: (() => void)[] = [];
  page.drive.beforeCall = command => {
    if (command === 'DiskFileUpload' && questions.length < older.length)
      return new Promise<void>(send => questions.push(send));
  };
  for (const [at, text] of older.entries()) {
    await page.replace(page.file('a.txt', text, text));
    await expect.poll(() => questions).toHaveLength(at + 1);
  }
  const holdNextCommit = () =>
    page.drive.user.control('PUT', 'faults', [{ match: { path: uploadPaths.commit }, held: true, times: 1 }]);
  const held = async () =>
    ((await page.drive.user.control('GET', 'log')) as LoggedRequest[]).filter(({ fault }) => fault?.held);
  await holdNextCommit();
  await page.replace(page.file('a.txt', 'last', 'last'));
  for (const [at, send] of questions.entries()) {
    await expect.poll(held).toHaveLength(at + 1);
    send();
    await expect.poll(page.contents).toEqual({ 'a.txt': older[at] });
    await holdNextCommit();
  }
  await heal();
  await expect.poll(() => page.rows().map(({ status }) => status)).toEqual(Array(4).fill('completed'));
  expect(await page.contents()).toEqual({ 'a.txt': 'last' });
});

test('the newer of two uploads stays when all failed ones start again, though the older one waits until a folder is made', async () => {
  const addEmptyFolder = (name: string) => {
    const folder = path.join(page.folder, name);
    mkdirSync(folder);
    return page.upload(folder);
  };
  const rows = () => page.rows().map(({ status, errorMessage }) => errorMessage ?? status);
  await page.drive.user.control('PUT', 'faults', [
    { match: { name: 'DiskDirCreate' }, retcode: 1000 },
    { match: { name: 'DiskFileUpload' }, retcode: 1000 },
  ]);
  await addEmptyFolder('first');
  await expect.poll(() => page.statuses()).toEqual({ first: 'failed' });
  const older = page.file('a.txt', 'older');
  rmSync(older);
  await page.replace(older);
  await page.replace(page.file('a.txt', 'newer', 'other'));
  await addEmptyFolder('last');
  await expect.poll(() => page.rows().map(({ status }) => status)).toEqual(Array(4).fill('failed'));
  writeFileSync(older, 'older');
  await refuse('DiskDirCreate', { held: true });
  await page.transfers.startAll('upload');
  await expect.poll(rows).toContain('已被较新的上传取代，重试将替换它');
  await heal();
  await expect.poll(() => page.statuses()).toMatchObject({ first: 'completed', last: 'completed' });
  expect(rows()).toContain('已被较新的上传取代，重试将替换它');
});

test.each([false, true])(
  'who tries an older upload again replaces the newer one of the list, and nothing that others have saved since (old service: %s)',
  async isOldService => {
    page.drive.isOldService = isOldService;
    const { user } = page.drive;
    await slow();
    const [older] = await page.replace(page.file('a.txt', 'older'.repeat(200_000)));
    await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
    await page.transfers.pauseAll('upload');
    await heal();
    await page.replace(page.file('a.txt', 'newer', 'other'));
    const rows = () => page.rows().map(({ status, errorMessage }) => errorMessage ?? status);
    await expect.poll(rows).toEqual(['已被较新的上传取代，重试将替换它', 'completed']);
    await uploadFile(user, {
      folder: user.main,
      name: 'a.txt',
      content: Buffer.from('theirs'),
      replaces: true,
    });
    await page.transfers.retryUpload(older!.id);
    await expect.poll(rows).toEqual(['completed', '要替换的文件在别处有更新，重试将替换它']);
    expect(await page.contents()).toEqual({ 'a.txt': 'theirs' });
  },
);

test('what others save after an upload that brought nothing new stays when an older one is tried again', async () => {
  const { user } = page.drive;
  const put = (text: string) =>
    uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from(text), replaces: true });
  await put('seen');
  const drop = async (file: string) => {
    const place = { pdirKey: user.main, ppdirKey: '', targetPath: 'Harbel' };
    void page.transfers.addCheckedUpload({ ...place, filePaths: [file] });
    const question = () => page.transfers.nameQuestions.getOpen();
    await expect.poll(question).toBeDefined();
    question()!.answer({ action: 'replace', applyAll: false });
  };
  await refuse('DiskFileUpload', { drop: true });
  await drop(page.file('a.txt', 'mine'));
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'failed' });
  await heal();
  await drop(page.file('a.txt', 'seen', 'other'));
  const rows = () => page.rows().map(({ status, errorMessage }) => errorMessage ?? status);
  await expect.poll(rows).toEqual(['已被较新的上传取代，重试将替换它', 'completed']);
  await put('theirs');
  await page.transfers.retryUpload(ownRow());
  await expect.poll(rows).toEqual(['completed', '要替换的文件在别处有更新，重试将替换它']);
  expect(await page.contents()).toEqual({ 'a.txt': 'theirs' });
});

test('the record of a chosen file does not grow with the number of the others, and after a kill all of them go on', async () => {
  const names = Array.from({ length: 100 }, (_, at) => `${at}.txt`);
  await page.upload(...names.map(name => page.file(name, 'old')));
  const completed = Object.fromEntries(names.map(name => [name, 'completed']));
  await expect.poll(() => page.statuses()).toEqual(completed);
  page.transfers.clearAllCompleted();
  const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: names.map(name => page.file(name, 'new')) });
  const question = () => page.transfers.nameQuestions.getOpen();
  await expect.poll(question).toBeDefined();
  question()!.answer({ action: 'replace', applyAll: true });
  await expect.poll(() => page.rows().length).toBeGreaterThan(0);
  expect(page.keptLength()).toBeLessThan(names.length * 2000);
  page.restart();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual(completed);
  expect(new Set(Object.values(await page.contents()))).toEqual(new Set(['new']));
});

/** What others do may meet an upload that runs, or one that is paused. */
const meetings = [
  { when: 'runs', stop: () => {}, goOn: heal },
  {
    when: 'is paused',
    stop: () => page.transfers.pauseAll('upload'),
    goOn: async () => {
      await heal();
      await page.transfers.startAll('upload');
    },
  },
];

test.each(meetings)(
  'what is to replace a file is not listed anew when somebody else has moved that into the safe box while it $when',
  async ({ stop, goOn }) => {
    const { user } = page.drive;
    await user.ask('/vip', { method: 'POST', body: 'offer=member' });
    const box = await new SafeBoxClient(user).setUp('open sesame');
    await page.upload(page.file('a.txt', 'old'));
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    page.transfers.clearAllCompleted();
    const [there] = await page.items();
    await slow();
    await page.replace(page.file('a.txt', 'newer'.repeat(200_000)));
    await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
    await stop();
    await box.moveIn([there!.key]);
    await goOn();
    await expect.poll(() => page.row('a.txt')!.errorMessage).toMatch(/^要替换的文件已被移动或删除/);
    // Who tries all of them again hasn't read each row.
    await page.transfers.retryAllFailed();
    expect(page.statuses()).toEqual({ 'a.txt': 'failed' });
    expect(await page.items()).toEqual([]);

    await uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from('of others') });
    await page.transfers.retryUpload(ownRow());
    await expect.poll(() => page.rows()[0]!.status).toBe('completed');
    expect(await page.contents()).toEqual({ 'a.txt': 'of others', 'a(1).txt': 'newer'.repeat(200_000) });
  },
);

test('an upload that has gone into the safe box unheard asks once, though an older one lies in its place now', async () => {
  const { user } = page.drive;
  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(user).setUp('open sesame');
  await slow();
  await page.replace(page.file('a.txt', 'older'.repeat(200_000)));
  await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
  await page.transfers.pauseAll('upload');
  await user.control('PUT', 'faults', [{ match: { path: uploadPaths.commit }, after: true, hang: true }]);
  await page.replace(page.file('a.txt', 'newer', 'other'));
  await expect.poll(page.contents).toEqual({ 'a.txt': 'newer' });
  page.restartKilled();
  await box.moveIn((await page.items()).map(({ key }) => key));
  await heal();
  const [older, newer] = page.rows();
  await page.transfers.resume(older!.id, 'upload');
  await expect.poll(() => page.rows().map(({ status }) => status)).toContain('completed');

  page.drive.calls.length = 0;
  await page.transfers.retryUpload(newer!.id);
  await expect.poll(() => page.rows().map(({ status }) => status)).toEqual(['completed', 'failed']);
  expect(page.rows()[1]!.errorMessage).toMatch(/^要替换的文件已被移动或删除/);
  expect(page.drive.calls.filter(call => call === 'DiskFileUpload')).toHaveLength(1);
});

const othersSaves = [
  { what: 'saved', there: 'seen', isBegunBefore: false },
  { what: 'begun to save before and saved', there: 'seen', isBegunBefore: true },
  { what: 'saved in a new file of its name', there: 'deleted', isBegunBefore: false },
  { what: 'saved where nothing was', there: 'nothing', isBegunBefore: false },
];
test.each(othersSaves.flatMap(save => meetings.map(meeting => ({ ...save, ...meeting }))))(
  'what another device has $what while an upload $when is replaced only on demand',
  async ({ stop, goOn, there, isBegunBefore }) => {
    const { user } = page.drive;
    const put = (text: string, ask?: Parameters<typeof uploadFile>[2]) =>
      uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from(text), replaces: true }, ask);
    if (there !== 'nothing') await put('seen');
    let goOnSaving = () => {};
    const isChosen = new Promise<void>(resolve => {
      goOnSaving = resolve;
    });
    const save = () =>
      put('new', async file => {
        const grant = await user.call(harbelOrdiskClient.DiskFileUpload, file);
        await isChosen;
        return grant;
      });
    const begun = isBegunBefore && save();
    await slow();
    await page.replace(page.file('a.txt', 'older'.repeat(200_000)));
    await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
    await stop();
    if (there === 'deleted') await page.disk.remove(await page.items());
    goOnSaving();
    await (begun || save());
    await goOn();
    await expect.poll(() => page.row('a.txt')!.errorMessage).toMatch(/在别处有更新|另一个同名文件/);
    expect(await page.contents()).toEqual({ 'a.txt': 'new' });
    await page.transfers.retryUpload(ownRow());
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    expect(await page.contents()).toEqual({ 'a.txt': 'older'.repeat(200_000) });
  },
);

test.each(
  [
    { what: 'saved in that', isOther: false },
    { what: 'given its name to another', isOther: true },
  ].flatMap(change => [
    { ...change, when: 'while its user was asked' },
    { ...change, when: 'since the line broke' },
  ]),
)('who replaces a file loses nothing that others have $what $when', async ({ isOther, when }) => {
  const { user } = page.drive;
  const put = (text: string) =>
    uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from(text), replaces: true });
  await put('seen');
  const [seen] = await page.items();
  const change = async () => {
    if (isOther) await page.disk.rename(seen!, 'b.txt');
    await put('theirs');
  };
  const place = { pdirKey: user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: [page.file('a.txt', 'mine')] });
  const question = () => page.transfers.nameQuestions.getOpen();
  await expect.poll(question).toBeDefined();
  if (when === 'while its user was asked') await change();
  else await refuse('DiskFileUpload', { drop: true });
  question()!.answer({ action: 'replace', applyAll: false });
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'failed' });
  if (when === 'since the line broke') {
    expect(page.row('a.txt')!.errorMessage).toMatch(/^网络不可用/);
    await heal();
    await change();
    await page.transfers.retryUpload(ownRow());
  }
  await expect.poll(() => page.row('a.txt')!.errorMessage).toMatch(/在别处有更新|另一个同名文件/);
  expect(await page.contents()).toEqual({ 'a.txt': 'theirs', ...(isOther && { 'b.txt': 'seen' }) });
  await page.transfers.retryUpload(ownRow());
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  expect(await page.contents()).toMatchObject({ 'a.txt': 'mine' });
});

test('who merges folders replaces only what was there when the question came', async () => {
  const { user } = page.drive;
  const trip = await page.disk.createFolder(user.main, 'trip');
  const days = await page.disk.createFolder(user.main, 'days');
  const put = (name: string, text: string, folder = trip.key) =>
    uploadFile(user, { folder, name, content: Buffer.from(text), replaces: true });
  for (const name of ['seen.txt', 'saved.txt']) await put(name, 'old');
  await put('moved.txt', 'theirs', user.main);
  await put('day.txt', 'theirs', days.key);
  const source = path.dirname(page.file('day.txt', 'mine', 'trip/days'));
  for (const name of ['seen.txt', 'saved.txt', 'moved.txt']) page.file(name, 'mine', 'trip');
  const place = { pdirKey: user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: [path.dirname(source)] });
  const question = () => page.transfers.nameQuestions.getOpen();
  await expect.poll(question).toBeDefined();
  await put('saved.txt', 'theirs');
  const moved = (await page.items()).filter(({ name }) => name === 'moved.txt');
  await page.disk.move([...moved, days], user.main, trip.key);
  question()!.answer({ action: 'replace', applyAll: false });
  const refused = { 'saved.txt': 'failed', 'moved.txt': 'failed', 'day.txt': 'failed' };
  await expect.poll(() => page.statuses()).toEqual({ 'seen.txt': 'completed', ...refused });
  const found = [trip, days].map(async ({ key }) => {
    const files = (await page.disk.queryDirContent(key)).filter(({ isDir }) => !isDir);
    const texts = files.map(async file => [file.name, String(await downloadFile(user, key, file.key))]);
    return Object.fromEntries(await Promise.all(texts));
  });
  expect(await Promise.all(found)).toEqual([
    { 'seen.txt': 'mine', 'saved.txt': 'theirs', 'moved.txt': 'theirs' },
    { 'day.txt': 'theirs' },
  ]);
});

test('nothing that others have saved is replaced in a service that knows neither versions nor turns', async () => {
  page.drive.isOldService = true;
  const { user } = page.drive;
  const put = (name: string, text: string) =>
    uploadFile(user, { folder: user.main, name, content: Buffer.from(text), replaces: true });
  const names = ['same.txt', 'saved.txt', 'deleted.txt'];
  for (const name of names) await put(name, 'seen');
  const deleted = (await page.items()).find(({ name }) => name === 'deleted.txt');
  await refuse('DiskFileUpload', { drop: true });
  const place = { pdirKey: user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: names.map(name => page.file(name, 'mine')) });
  const question = () => page.transfers.nameQuestions.getOpen();
  await expect.poll(question).toBeDefined();
  question()!.answer({ action: 'replace', applyAll: true });
  await expect.poll(() => page.rows().map(({ status }) => status)).toEqual(Array(3).fill('failed'));
  await heal();
  await put('saved.txt', 'theirs');
  await page.disk.remove([deleted!]);
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toMatchObject({ 'same.txt': 'completed' });
  await expect.poll(() => page.row('saved.txt')!.errorMessage).toMatch(/在别处有更新|另一个同名文件/);
  expect(page.row('deleted.txt')!.errorMessage).toMatch(/^要替换的文件已被移动或删除/);
  expect(await page.contents()).toEqual({ 'same.txt': 'mine', 'saved.txt': 'theirs' });
});

test('what has come before a kill counts as come in such a service, too', async () => {
  page.drive.isOldService = true;
  await page.disk.createFolder(page.drive.user.main, 'photos');
  const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({
    ...place,
    filePaths: [path.dirname(page.file('a.txt', 'a', 'photos'))],
  });
  const question = () => page.transfers.nameQuestions.getOpen();
  await expect.poll(question).toBeDefined();
  question()!.answer({ action: 'replace', applyAll: false });
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  // The lists were written last when the folder was taken.
  page.restart();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
});

test('uploads that go on look together whether the files that they replace are still there', async () => {
  const { calls, fill, user } = page.drive;
  await fill('/many', 3000);
  const [many] = await page.items();
  const last = (await page.disk.queryDirContent(many!.key)).slice(-40);
  const asked = (command: string) => calls.filter(call => call === command).length;
  await user.control('PUT', 'faults', [{ match: { path: '/upload/' }, hang: true }]);
  await page.transfers.addUpload({
    filePaths: last.map(({ name }) => page.file(name, `new ${name}`)),
    pdirKey: many!.key,
    ppdirKey: many!.parentKey,
    targetPath: 'Harbel/many',
    fileExistOption: 1,
  });
  const areAsked = () => expect.poll(() => asked('DiskFileUpload')).toBe(last.length);
  await areAsked();
  await page.transfers.pauseAll('upload');
  calls.length = 0;
  await page.transfers.startAll('upload');
  await areAsked();
  expect(asked('DiskDirFileInfoList')).toBeLessThanOrEqual(3000 / 500 + last.length);

  await page.transfers.pauseAll('upload');
  await page.disk.rename(last[0]!, 'renamed');
  await heal();
  await page.transfers.startAll('upload');
  const others = Object.fromEntries(last.slice(1).map(({ name }) => [name, 'completed']));
  await expect.poll(() => page.statuses()).toEqual({ ...others, [last[0]!.name]: 'failed' });
});

test('what another device has saved since an upload was chosen long ago is not replaced', async () => {
  const { user } = page.drive;
  await uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from('new') });
  const filePaths = ['a.txt', 'b.txt'].map(name => page.file(name, 'old'));
  const place = { pdirKey: user.main, ppdirKey: '', targetPath: 'Harbel' };
  const chosenAt = Date.now() - 24 * 3_600_000;
  await page.transfers.addUpload({ ...place, filePaths, fileExistOption: 1, chosenAt });
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'failed', 'b.txt': 'completed' });
  expect(await page.contents()).toEqual({ 'a.txt': 'new', 'b.txt': 'old' });

  await uploadFile(user, { folder: user.main, name: 'c.txt', content: Buffer.from('newest') });
  await page.transfers.addUpload({
    ...place,
    filePaths: [page.file('c.txt', 'old')],
    fileExistOption: 1,
    chosenAt,
  });
  await expect.poll(() => page.statuses()).toMatchObject({ 'c.txt': 'failed' });
});

test('nothing newer is replaced by what was chosen while the clock of this machine was ahead', async () => {
  const { user } = page.drive;
  const saveElsewhere = (content: string) =>
    uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from(content), replaces: true });
  await saveElsewhere('old');
  const now = Date.now;
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 8 * 3_600_000);
  await refuse('DiskFileUpload', { retcode: 1000 });
  await page.replace(page.file('a.txt', 'older'), page.file('b.txt', 'older'));
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'failed', 'b.txt': 'failed' });
  clock.mockRestore();
  await heal();
  await saveElsewhere('theirs');
  await page.replace(page.file('b.txt', 'newer', 'other'));
  await expect.poll(() => page.contents()).toEqual({ 'a.txt': 'theirs', 'b.txt': 'newer' });
  await page.transfers.startAll('upload');
  const rows = () => page.rows().map(({ status, errorMessage }) => errorMessage ?? status);
  await expect
    .poll(() => rows().toSorted())
    .toEqual(['completed', '已被较新的上传取代，重试将替换它', '要替换的文件在别处有更新，重试将替换它']);
  expect(await page.contents()).toEqual({ 'a.txt': 'theirs', 'b.txt': 'newer' });
});

test.each([
  {
    when: 'comes',
    fault: { held: true } as const,
    meanwhile: () => heal(),
    row: '已被较新的上传取代，重试将替换它',
  },
  {
    when: 'came before a kill',
    row: '要替换的文件在别处有更新，重试将替换它',
    fault: { hang: true } as const,
    async meanwhile() {
      await page.restartKilled();
      await heal();
      await page.transfers.startAll('upload');
    },
  },
])(
  'a file stays that $when for a folder later than all of it was chosen',
  async ({ fault, meanwhile, row }) => {
    const photos = path.dirname(page.file('a.txt', 'new', 'photos'));
    await page.upload(photos);
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    page.transfers.clearAllCompleted();
    const [folder] = await page.items();
    page.file('a.txt', 'older', 'photos');
    await refuse('DiskDirCreate', fault);
    await page.replace(photos);
    await page.transfers.addUpload({
      filePaths: [page.file('a.txt', 'newest', 'other')],
      pdirKey: folder!.key,
      ppdirKey: folder!.parentKey,
      targetPath: 'Harbel/photos',
      fileExistOption: 1,
    });
    const rows = () => page.rows().map(({ status, errorMessage }) => errorMessage ?? status);
    await expect.poll(rows).toContain('completed');
    await meanwhile();
    await expect.poll(() => rows().sort()).toEqual(['completed', row]);
    const [there] = await page.disk.queryDirContent(folder!.key);
    expect(there!.size).toBe('newest'.length);
  },
);
