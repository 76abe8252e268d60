import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { uploadFile } from '../../cloud/client/uploadFile';
import { startTestCloud, type TestCloud } from '../../cloud/testCloud';
import { openTestDrive } from '../../e2e/testDrive';
import { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { createPageStorage } from '../foundation/platform/pageStorage';
import { createRequestService } from '../foundation/request/RequestService';
import { FeedLocalStore } from './FeedLocalStore';
import { FeedService } from './FeedService';
import { RecentFeedApi } from './RecentFeedApi';
import type { RecentFeedItem } from './records';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(() => cloud.client().control('POST', 'reset'));
afterAll(() => cloud.stop());

/** An account that has done something on each of these days, and pages that show it. */
async function activeAccount(days = 12) {
  const drive = await openTestDrive(cloud);
  const uid = drive.user.cookies.get('uid')!;
  await drive.user.control('POST', 'fill', { uid, path: '/a', files: 40, ending: 'pdf' });
  await drive.user.control('POST', 'activity', { uid, days });
  const storage = new UserScopedStorage(createPageStorage());
  storage.setUid(uid);
  const openPage = () => {
    const { apiClient, store, disk } = drive.start();
    let session = 'first';
    const feed = new FeedService({
      api: new RecentFeedApi(createRequestService({ apiClient })),
      store,
      snapshots: new FeedLocalStore({ storage, canAccess: () => true }),
      getSession: () => session,
    });
    const list = () => store.getState().feed;
    const entries = () => list().days.flatMap(day => day.entries);
    const signInAgain = () => {
      session = 'second';
    };
    return { feed, list, entries, disk, signInAgain };
  };
  return { drive, openPage };
}

type Page = ReturnType<Awaited<ReturnType<typeof activeAccount>>['openPage']>;
type Drive = Awaited<ReturnType<typeof openTestDrive>>;

const hideFirst = ({ feed, entries }: Page) => feed.hideItems([entries()[0]!.feedId]);
const upload = (_: Page, { user }: Drive) =>
  uploadFile(user, { folder: user.main, name: 'new.txt', content: Buffer.from('new') });
const remove = async ({ entries, disk }: Page) => {
  const file = entries().find((entry): entry is RecentFeedItem => entry.kind === 'file')!;
  const { entryId: key, pdirKey: parentKey = '', name } = file;
  await disk.remove([{ key, parentKey, name, isDir: false, size: 1, modifyTime: 0 }]);
};

for (const { underway, load, days } of [
  { underway: 'an older page', load: (feed: FeedService) => feed.loadMore(), days: 10 },
  { underway: 'the newest page', load: (feed: FeedService) => feed.loadRecent(), days: 5 },
]) {
  for (const { what, change, reloads } of [
    { what: 'a row is hidden', change: hideFirst, reloads: false },
    { what: 'a file is uploaded', change: upload, reloads: true },
    { what: 'a file is deleted', change: remove, reloads: true },
  ]) {
    test(`when ${what} while ${underway} is on its way, the list is as the service has it`, async () => {
      const { drive, openPage } = await activeAccount();
      const page = openPage();
      await page.feed.initializeRecent();
      let release = () => {};
      const gate = new Promise<void>(resolve => {
        release = resolve;
      });
      drive.calls.length = 0;
      drive.afterCall = () => (drive.calls.length === 1 ? gate : undefined);
      const late = load(page.feed);
      await expect.poll(() => drive.calls).toHaveLength(1);
      await change(page, drive);
      const again = reloads && page.feed.reload();
      release();
      await Promise.all([late, again]);
      while (page.list().days.length < days) await page.feed.loadMore();

      const other = openPage();
      await other.feed.initializeRecent();
      while (other.list().days.length < days) await other.feed.loadMore();
      expect(page.list()).toEqual(other.list());
      expect(page.list()).toMatchObject({ loading: false, days: { length: days } });
    });
  }
}

const dayAndList = ['GetRecentFeedDayDetail', 'GetRecentFeedDayList'] as const;
for (const order of [dayAndList, dayAndList.toReversed()]) {
  test(`a day that is unfolded while the list is loaded has all its rows when ${order[0]} is answered first`, async () => {
    const { drive, openPage } = await activeAccount(1);
    const { main: folder } = drive.user;
    for (let at = 0; at < 20; at += 1)
      await uploadFile(drive.user, { folder, name: `${at}.txt`, content: Buffer.from('old') });
    const page = openPage();
    await page.feed.initializeRecent();
    const { dayId } = page.list().days[0]!;
    page.feed.noteLastShownDay(dayId);

    const release = new Map<string, () => void>();
    const gates = new Map<string, Promise<void>>(
      order.map(name => [name, new Promise(resolve => release.set(name, resolve))]),
    );
    drive.afterCall = command => gates.get(command);
    const more = page.feed.loadDayMore(dayId);
    await upload(page, drive);
    const loads = { GetRecentFeedDayDetail: more, GetRecentFeedDayList: page.feed.reload() };
    for (const name of order) {
      release.get(name)!();
      await loads[name];
    }

    const other = openPage();
    await other.feed.initializeRecent();
    await other.feed.loadDayMore(dayId);
    expect(page.list()).toEqual(other.list());
  });
}

test('older days take the place of those whose rows are all hidden', async () => {
  const { openPage } = await activeAccount();
  const { feed, list, entries } = openPage();
  await feed.initializeRecent();
  const newest = list().days.map(day => day.dayId);
  await feed.hideItems(entries().map(({ feedId }) => feedId));
  await expect.poll(() => list().days.length).toBe(5);
  expect(list().days[0]!.dayId).toBeLessThan(Math.min(...newest));
});

test('after a long look back the newest days show at once, without what was hidden', async () => {
  const { openPage } = await activeAccount(40);
  const before = openPage();
  await before.feed.initializeRecent();
  const { days, ...place } = before.list();
  const hidden = days[0]!.entries[0]!;
  while (before.list().days.length < 40) await before.feed.loadMore();
  await before.feed.hideItems([hidden.feedId]);

  const { feed, list, entries } = openPage();
  void feed.initializeRecent();
  expect(list()).toMatchObject({ ...place, days: days.map(({ dayId }) => ({ dayId })) });
  expect(entries()).toEqual(days.flatMap(day => day.entries).filter(entry => entry.feedId !== hidden.feedId));
});

test('the last list shows at once also where the service writes flags as numbers', async () => {
  const { drive, openPage } = await activeAccount(3);
  const match = drive.own('GetRecentFeedDayList');
  await drive.user.control('PUT', 'faults', [{ match, fields: { has_more: 1 } }]);
  await openPage().feed.initializeRecent();
  const { feed, list } = openPage();
  const load = feed.initializeRecent();
  expect(list().days).toHaveLength(3);
  await load;
});

test('an answer that names days without their rows takes nothing away', async () => {
  const { drive, openPage } = await activeAccount(3);
  const { feed, entries } = openPage();
  await feed.initializeRecent();
  const shown = entries();
  const match = { name: 'GetRecentFeedDayList' };
  await drive.user.control('PUT', 'faults', [{ match, fields: { feed_items: null } }]);
  await expect(feed.reload()).rejects.toMatchObject({ code: 'feed/recent_list_failed' });
  expect(entries()).toEqual(shown);
});

test('the list ends with the last day, also when the service does not say that it is the last', async () => {
  const { drive, openPage } = await activeAccount(3);
  const { feed, list } = openPage();
  const match = drive.own('GetRecentFeedDayList');
  await drive.user.control('PUT', 'faults', [{ match, fields: { finish_flag: 1 } }]);
  await feed.initializeRecent();
  await feed.loadMore();
  expect(list()).toMatchObject({ finished: true, days: { length: 3 } });
});

test('an answer that names no place to go on from is the last', async () => {
  const { drive, openPage } = await activeAccount(3);
  const { feed, list, entries } = openPage();
  const fields = { finish_flag: 0, server_version: null };
  const faults = ['GetRecentFeedDayList', 'PageGetRecentFeedDetail'].map(name => ({
    match: drive.own(name),
    fields,
  }));
  await drive.user.control('PUT', 'faults', faults);
  await feed.initializeRecent();
  expect(list()).toMatchObject({ finished: true, days: { length: 3 } });
  expect(await feed.loadFeedFiles(entries()[0]!)).not.toEqual([]);
});

test('the files of a group end where nothing follows, also when the service does not say so', async () => {
  const { drive, openPage } = await activeAccount(1);
  const { feed, entries } = openPage();
  await feed.initializeRecent();
  const match = drive.own('PageGetRecentFeedDetail');
  await drive.user.control('PUT', 'faults', [{ match, fields: { finish_flag: false } }]);
  drive.calls.length = 0;
  expect(await feed.loadFeedFiles(entries()[0]!)).not.toEqual([]);
  expect(drive.calls).toHaveLength(2);
});

test('behind days that have lost all their rows, the older ones are listed', async () => {
  const { drive, openPage } = await activeAccount();
  const { feed, entries } = openPage();
  const feed_list = [{ day_feed_id: 1, day_server_version: '', has_more: false }];
  const match = drive.own('GetRecentFeedDayList');
  await drive.user.control('PUT', 'faults', [{ match, times: 1, fields: { feed_list } }]);
  await feed.initializeRecent();
  expect(entries()).not.toEqual([]);
});

test('the last list shows at once, a reload reaches as far as the screen, and what fails goes on later', async () => {
  const { drive, openPage } = await activeAccount();
  const before = openPage();
  await before.feed.initializeRecent();
  await before.feed.loadMore();

  const { feed, list, entries, signInAgain } = openPage();
  await drive.refuse('GetRecentFeedDayList', 1000, 1);
  const first = feed.initializeRecent();
  expect(list()).toMatchObject({ initialized: true, loading: false, days: { length: 10 } });
  await expect(first).rejects.toMatchObject({ code: 'feed/recent_list_failed' });
  expect(list()).toMatchObject({ error: expect.stringMatching(/./), days: { length: 10 } });

  feed.noteLastShownDay(list().days[6]!.dayId);
  const shown = entries();
  drive.calls.length = 0;
  await feed.loadMore();
  expect(drive.calls).toEqual(['GetRecentFeedDayList', 'GetRecentFeedDayList']);
  expect(entries()).toEqual(shown);
  expect(list().error).toBeUndefined();

  await drive.refuse('BatchDelRecentFeedItem', 1000, 1);
  await expect(feed.hideItems([shown[0]!.feedId])).rejects.toMatchObject({ code: 'feed/hide_failed' });
  expect(entries()).toEqual(shown);

  const late = feed.loadMore();
  signInAgain();
  expect(await late).toEqual([]);
  expect(entries()).toEqual(shown);
});
