import { appendFileSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { downloadFile } from '../../../cloud/client/downloadFile';
import { SafeBoxClient } from '../../../cloud/client/SafeBoxClient';
import { uploadFile } from '../../../cloud/client/uploadFile';
import type { Fault } from '../../../cloud/control/Faults';
import type { LoggedRequest } from '../../../cloud/control/RequestLog';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import type { DiskItem } from '../../../common/diskItem';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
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

/** A file of this computer, in a folder of its own if told. */
function file(name: string, content: string, folder = 'source'): string {
  mkdirSync(path.join(page.folder, folder), { recursive: true });
  const at = path.join(page.folder, folder, name);
  writeFileSync(at, content);
  return at;
}

/** What the drive holds, by name. */
async function contents(): Promise<Record<string, string>> {
  const { user } = page.drive;
  const found = (await page.items()).map(async ({ key, name }) => [
    name,
    String(await downloadFile(user, user.main, key)),
  ]);
  return Object.fromEntries(await Promise.all(found));
}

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
      await expect.poll(contents).toEqual({ 'known.txt': 'old' });
    },
  },
])('a paused upload sends what the file holds when it goes on $when', async ({ fault, meanwhile }) => {
  const known = file('known.txt', 'old');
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
  expect(await contents()).toEqual({ 'known.txt': 'new' });
  expect(page.rows()).toHaveLength(1);
});

test('what is edited in a pause goes up, though the service has listed it while its permission was renewed', async () => {
  const { user } = page.drive;
  const mine = file('mine.txt', 'old');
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
  await expect.poll(contents).toEqual({ 'known.txt': 'old', 'mine.txt': 'old' });
  await page.transfers.startAll('upload');
  await expect.poll(contents).toEqual({ 'known.txt': 'old', 'mine.txt': 'new' });
  await expect.poll(() => page.statuses()).toEqual({ 'mine.txt': 'completed' });
});

test.each([
  { when: 'before', order: ['other', 'mine'] },
  { when: 'since', order: ['mine', 'other'] },
])('an edited file replaces nothing that another upload has brought $when', async ({ order }) => {
  await page.upload(file('known.txt', 'old'));
  await expect.poll(() => page.statuses()).toEqual({ 'known.txt': 'completed' });
  for (const folder of order) {
    page.transfers.clearAllCompleted();
    if (folder === 'mine') await page.drive.loseAnswer('DiskFileUpload');
    await page.upload(file('a.txt', 'old', folder));
    await expect.poll(() => page.rows().at(-1)!.status).toBe(folder === 'mine' ? 'failed' : 'completed');
  }
  file('a.txt', 'new', 'mine');
  await page.transfers.startAll('upload');
  await expect.poll(() => page.rows().every(({ status }) => status === 'completed')).toBe(true);
  expect(await contents()).toEqual({ 'known.txt': 'old', 'a.txt': 'old', 'a(1).txt': 'new' });
});

test('what the service does only after its upload has brought a newer text takes nothing away', async () => {
  await page.upload(file('known.txt', 'old'), file('there.txt', 'first'));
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
    await (name === 'there.txt' ? replace : page.upload)(file(name, 'old'));
    await expect.poll(() => late).toHaveLength(at + 1);
  }
  await page.transfers.pauseAll('upload');
  for (const name of ['others.txt', 'mine.txt', 'there.txt']) file(name, `new ${name}`);
  // Another machine brings the same.
  const { user } = page.drive;
  await uploadFile(user, { folder: user.main, name: 'mine(2).txt', content: Buffer.from('old') });
  await page.transfers.startAll('upload');
  giveUp();
  await expect.poll(statuses).toEqual(Array(5).fill('completed'));
  await page.upload(file('others.txt', 'old', 'other'));
  await expect.poll(statuses).toEqual(Array(6).fill('completed'));

  const answers = await Promise.all(late.map(carryOut => carryOut()));
  expect(JSON.stringify(answers).match(/108388/g)).toHaveLength(3);
  await expect.poll(contents).toEqual({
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
  const mine = file('mine.txt', 'old');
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
  await expect.poll(contents).toEqual({ 'mine.txt': 'new' });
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
    const mine = file('mine.txt', 'old');
    const unheard = [{ match: { path: uploadPaths.commit }, after: true, hang: true }];
    await page.drive.user.control('PUT', 'faults', unheard);
    await page.upload(mine);
    await expect.poll(contents).toEqual({ 'mine.txt': 'old' });
    await stop();
    writeFileSync(mine, 'new');
    await heal();
    await goOn();
    await expect.poll(() => page.statuses()).toEqual({ 'mine.txt': 'completed' });
    expect(await contents()).toEqual({ 'mine.txt': 'new' });
  },
);

test('an upload for which nobody can be asked says why', async () => {
  await refuse('DiskFileUpload', { drop: true });
  await page.upload(file('a.txt', 'a'));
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
    filePaths: [file('m😀 diary.txt', 'secret')],
    pdirKey: box.main,
    ppdirKey: '',
    targetPath: '保险箱',
    safeToken: box.token,
  });
  await expect.poll(look, { interval: 1 }).toBe('completed');
  expect([...shown]).toEqual(['m😀***ry.txt']);
  expect(await box.names()).toEqual(['m😀 diary.txt']);
});

const slow = () =>
  page.drive.user.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 200_000 }]);
const replace = (...filePaths: string[]) =>
  page.transfers.addUpload({
    filePaths,
    pdirKey: page.drive.user.main,
    ppdirKey: '',
    targetPath: 'Harbel',
    fileExistOption: 1,
  });

async function keepBoth(source: string): Promise<void> {
  const { user } = page.drive;
  await uploadFile(user, { folder: user.main, name: path.basename(source), content: Buffer.alloc(0) });
  await page.upload(source);
}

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
  await page.upload(file('a.txt', 'oldest'));
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  page.transfers.clearAllCompleted();
  const older = file('a.txt', 'older'.repeat(200_000));
  const newer = file('a.txt', 'newer', 'other');
  await slow();
  const [task] = await replace(older);
  await meanwhile();
  await replace(newer);
  const rows = () => page.rows().map(({ status, errorMessage }) => errorMessage ?? status);
  const ended = ['已被较新的上传取代，重试将替换它', 'completed'];
  await expect.poll(rows).toEqual(ended);
  await heal();
  await page.transfers.startAll('upload');
  expect(rows()).toEqual(ended);
  expect(await contents()).toEqual({ 'a.txt': 'newer' });

  beforeRetry();
  await page.transfers.retryUpload(task!.id);
  await expect.poll(rows).toEqual(['completed', 'completed']);
  expect(await contents()).toEqual({ 'a.txt': 'older'.repeat(200_000) });
});

test.each([false, true])(
  'who tries an older upload again replaces the newer one of the list, and nothing that others have saved since (old service: %s)',
  async isOldService => {
    page.drive.isOldService = isOldService;
    const { user } = page.drive;
    await slow();
    const [older] = await replace(file('a.txt', 'older'.repeat(200_000)));
    await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
    await page.transfers.pauseAll('upload');
    await heal();
    await replace(file('a.txt', 'newer', 'other'));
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
    expect(await contents()).toEqual({ 'a.txt': 'theirs' });
  },
);

test('a kill costs no more for each of many chosen files that replace others, and all of them go on', async () => {
  const names = Array.from({ length: 100 }, (_, at) => `${at}.txt`);
  await page.upload(...names.map(name => file(name, 'old')));
  const completed = Object.fromEntries(names.map(name => [name, 'completed']));
  await expect.poll(() => page.statuses()).toEqual(completed);
  page.transfers.clearAllCompleted();
  const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: names.map(name => file(name, 'new')) });
  const question = () => page.transfers.nameQuestions.getOpen();
  await expect.poll(question).toBeDefined();
  question()!.answer({ action: 'replace', applyAll: true });
  await expect.poll(() => page.rows().length).toBeGreaterThan(0);
  expect(page.keptLength()).toBeLessThan(names.length * 2000);
  page.restart();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual(completed);
  expect(new Set(Object.values(await contents()))).toEqual(new Set(['new']));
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
    await page.upload(file('a.txt', 'old'));
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    page.transfers.clearAllCompleted();
    const [there] = await page.items();
    await slow();
    await replace(file('a.txt', 'newer'.repeat(200_000)));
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
    expect(await contents()).toEqual({ 'a.txt': 'of others', 'a(1).txt': 'newer'.repeat(200_000) });
  },
);

test('an upload that has gone into the safe box unheard asks once, though an older one lies in its place now', async () => {
  const { user } = page.drive;
  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(user).setUp('open sesame');
  await slow();
  await replace(file('a.txt', 'older'.repeat(200_000)));
  await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
  await page.transfers.pauseAll('upload');
  await user.control('PUT', 'faults', [{ match: { path: uploadPaths.commit }, after: true, hang: true }]);
  await replace(file('a.txt', 'newer', 'other'));
  await expect.poll(contents).toEqual({ 'a.txt': 'newer' });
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
    await replace(file('a.txt', 'older'.repeat(200_000)));
    await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
    await stop();
    if (there === 'deleted') await page.disk.remove(await page.items());
    goOnSaving();
    await (begun || save());
    await goOn();
    await expect.poll(() => page.row('a.txt')!.errorMessage).toMatch(/在别处有更新|另一个同名文件/);
    expect(await contents()).toEqual({ 'a.txt': 'new' });
    await page.transfers.retryUpload(ownRow());
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    expect(await contents()).toEqual({ 'a.txt': 'older'.repeat(200_000) });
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
  void page.transfers.addCheckedUpload({ ...place, filePaths: [file('a.txt', 'mine')] });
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
  expect(await contents()).toEqual({ 'a.txt': 'theirs', ...(isOther && { 'b.txt': 'seen' }) });
  await page.transfers.retryUpload(ownRow());
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  expect(await contents()).toMatchObject({ 'a.txt': 'mine' });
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
  const source = path.dirname(file('day.txt', 'mine', 'trip/days'));
  for (const name of ['seen.txt', 'saved.txt', 'moved.txt']) file(name, 'mine', 'trip');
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
  void page.transfers.addCheckedUpload({ ...place, filePaths: names.map(name => file(name, 'mine')) });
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
  expect(await contents()).toEqual({ 'same.txt': 'mine', 'saved.txt': 'theirs' });
});

test('what has come before a kill counts as come in such a service, too', async () => {
  page.drive.isOldService = true;
  await page.disk.createFolder(page.drive.user.main, 'photos');
  const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: [path.dirname(file('a.txt', 'a', 'photos'))] });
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
    filePaths: last.map(({ name }) => file(name, `new ${name}`)),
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
  const filePaths = ['a.txt', 'b.txt'].map(name => file(name, 'old'));
  const place = { pdirKey: user.main, ppdirKey: '', targetPath: 'Harbel' };
  const chosenAt = Date.now() - 24 * 3_600_000;
  await page.transfers.addUpload({ ...place, filePaths, fileExistOption: 1, chosenAt });
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'failed', 'b.txt': 'completed' });
  expect(await contents()).toEqual({ 'a.txt': 'new', 'b.txt': 'old' });

  await uploadFile(user, { folder: user.main, name: 'c.txt', content: Buffer.from('newest') });
  await page.transfers.addUpload({
    ...place,
    filePaths: [file('c.txt', 'old')],
    fileExistOption: 1,
    chosenAt,
  });
  await expect.poll(() => page.statuses()).toMatchObject({ 'c.txt': 'failed' });
});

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
    await page.upload(file('b.txt', 'other'.repeat(200_000)));
    await page.transfers.addUpload({
      filePaths: [file('a.txt', 'saved'.repeat(200_000))],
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
    const photos = path.dirname(file('a.txt', 'new', 'photos'));
    await page.upload(photos);
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    page.transfers.clearAllCompleted();
    const [folder] = await page.items();
    file('a.txt', 'older', 'photos');
    await refuse('DiskDirCreate', fault);
    await replace(photos);
    await page.transfers.addUpload({
      filePaths: [file('a.txt', 'newest', 'other')],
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
  const source = file('a.txt', 'a');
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
  expect(await contents()).toEqual(isThere ? { 'a.txt': 'a' } : {});
});

test('an upload that is deleted while it runs is reported as given up', async () => {
  await slow();
  const [task] = await page.upload(file('a.txt', 'a'.repeat(900_000)));
  await expect.poll(() => page.row('a.txt')!.loadedBytes).toBeGreaterThan(0);
  await remove(task!.id);
  expect([page.rows(), page.givenUp]).toEqual([[], ['remove']]);
});

test('an upload that has come while its row still showed it moving is not deleted from the list', async () => {
  const [task] = await page.upload(file('a.txt', 'a'));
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
  const source = path.dirname(file('a.txt', 'a'.repeat(900_000)));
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
  const source = path.dirname(names.map(name => file(name, name.repeat(30_000))).at(-1)!);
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
    when: 'has grown',
    change: (source: string, times: number) => times === 1 && appendFileSync(source, ' and more'),
    there: 'first and more',
  },
  {
    when: 'grows all the time',
    change: (source: string, times: number) => appendFileSync(source, ` and ${times}`),
    there: 'first and 1',
  },
  {
    when: 'has been written anew',
    change: (source: string) => writeFileSync(source, 'other'),
    there: 'other',
  },
  { when: 'has shrunk', change: (source: string) => writeFileSync(source, ''), there: '' },
  {
    when: 'is written anew all the time',
    change: (source: string, times: number) => writeFileSync(source, `${times}`),
    row: '文件在上传时有改动，请重试',
  },
])(
  'a file that $when since it was hashed is sent as it has been since, or its row says why not',
  async ({ change, row = null, there }) => {
    const source = file('log.txt', 'first');
    let times = 0;
    page.drive.beforeCall = command => {
      if (command === 'DiskFileUpload') change(source, ++times);
    };
    await page.upload(source);
    await expect.poll(() => page.row('log.txt')!.status).toMatch(/completed|failed/);
    expect(page.row('log.txt')!.errorMessage).toBe(row);
    expect(await contents()).toEqual(there === undefined ? {} : { 'log.txt': there });
  },
);

test.each([
  { what: 'a small file', times: 1, add: () => page.upload },
  { what: 'a small file that replaces another', times: 1, add: () => replace },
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
    const source = file('a.txt', 'old'.repeat(times));
    await add()(source);
    await expect.poll(async () => (await log()).some(({ path }) => path === commit.path)).toBe(true);
    writeFileSync(source, 'new');
    await heal();
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    expect(await contents()).toEqual(there);
  },
);

test.each([
  { wanted: 'start of all', tryAgain: () => page.transfers.startAll('upload') },
  { wanted: 'own retry', tryAgain: () => void page.transfers.retryUpload(page.row('a.txt')!.id) },
])(
  'a kill while taken names are looked for loses no upload: its $wanted asks again',
  async ({ tryAgain }) => {
    await page.upload(file('a.txt', 'old'));
    await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
    page.transfers.clearAllCompleted();
    const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
    const answered = page.drive.holdUp('DiskDirFileInfoList');
    void page.transfers.addCheckedUpload({ ...place, filePaths: [file('a.txt', 'new')] });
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
    expect(await contents()).toEqual({ 'a.txt': 'new' });
  },
);

test('after a kill nobody is asked about a folder that the upload has made itself', async () => {
  const photos = path.dirname(file('a.txt', 'a', 'photos'));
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

test('what has come before a kill is not sent a second time, though its folder has been moved since', async () => {
  const photos = path.dirname(file('a.txt', 'a', 'photos'));
  const place = { pdirKey: page.drive.user.main, ppdirKey: '', targetPath: 'Harbel' };
  void page.transfers.addCheckedUpload({ ...place, filePaths: [photos] });
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed' });
  // The lists were written last when the folder was taken.
  page.restart();
  const [made] = await page.items();
  await page.disk.rename(made!, 'moved');
  await page.transfers.startAll('upload');
  await expect.poll(() => page.rows().map(({ status }) => status)).toEqual(['completed']);
  const folders = (await page.items()).map(async ({ key }) => (await page.disk.queryDirContent(key)).length);
  expect((await Promise.all(folders)).sort()).toEqual([0, 1]);
});
