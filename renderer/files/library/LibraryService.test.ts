import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { openTestDrive } from '../../../e2e/testDrive';
import { createRequestService } from '../../foundation/request/RequestService';
import { LibraryApi } from './LibraryApi';
import { LibraryService } from './LibraryService';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(() => cloud.client().control('POST', 'reset'));
afterAll(() => cloud.stop());

/** An account with songs in two folders, of which the view has listed the first page. */
async function musicView(songs: number) {
  const drive = await openTestDrive(cloud);
  const fill = (path: string, files: number) => drive.user.fill(path, files, { ending: 'mp3' });
  await fill('/a', Math.ceil(songs / 2));
  await fill('/b', Math.floor(songs / 2));
  const { apiClient, store } = drive.start();
  const library = new LibraryService({
    api: new LibraryApi(createRequestService({ apiClient })),
    store,
  });
  await library.listView('music');
  return { drive, library, fill, view: () => store.getState().library.views.music! };
}

test('a view is listed page by page, and a second visit shows all of it without a request', async () => {
  const { drive, library, view } = await musicView(250);
  await Promise.all([library.loadMore('music'), library.loadMore('music')]);
  expect(view()).toMatchObject({ finished: false, items: { length: 200 } });
  await library.loadMore('music');
  await library.loadMore('music');
  expect(view()).toMatchObject({ finished: true, items: { length: 250 } });
  expect(new Set(view().items.map(file => file.fileId)).size).toBe(250);
  expect(drive.calls).toHaveLength(3);
  await library.listView('music');
  expect(view().items).toHaveLength(250);
  expect(drive.calls).toHaveLength(3);
});

test('an old view shows at once, and gets what is new without becoming shorter', async () => {
  const { library, view, fill } = await musicView(250);
  await library.loadMore('music');
  await fill('/c', 1);
  library.markStale();
  const shown = library.listView('music');
  expect(view().items).toHaveLength(200);
  await shown;
  await expect.poll(() => view().items[0]!.pdirKey).not.toBe(view().items[1]!.pdirKey);
  expect(view().items).toHaveLength(200);
});

for (const { change, work, left } of [
  { change: 'a next page', work: (library: LibraryService) => library.loadMore('music'), left: 200 },
  {
    change: 'a removal',
    work: async (library: LibraryService, fileId: string) => library.removeItems('music', [fileId]),
    left: 99,
  },
]) {
  test(`a refresh that ends after ${change} changes nothing, and is made up for later`, async () => {
    const { drive, library, view } = await musicView(250);
    let isFirst = true;
    drive.afterCall = async () => {
      if (!isFirst) return;
      isFirst = false;
      await work(library, view().items[0]!.fileId);
    };
    await library.refreshView('music');
    expect(view()).toMatchObject({ loading: false, items: { length: left } });
    drive.calls.length = 0;
    await library.listView('music');
    expect(drive.calls).toHaveLength(1);
  });
}

test('a refresh holds when only the end of the list was found meanwhile', async () => {
  const { drive, library, fill, view } = await musicView(50);
  const match = drive.own('LibNewPageListGet');
  await drive.user.control('PUT', 'faults', [{ match, fields: { finish_flag: false } }]);
  await library.refreshView('music');
  await fill('/c', 1);
  let isFirst = true;
  drive.afterCall = async () => {
    if (!isFirst) return;
    isFirst = false;
    await library.loadMore('music');
  };
  await library.refreshView('music');
  expect(view().items).toHaveLength(51);
});

test('a page that fails leaves what is listed, says why, and can be asked for again', async () => {
  const { drive, library, view } = await musicView(150);
  await drive.refuse('LibNewPageListGet', 1000, 1);
  await expect(library.loadMore('music')).rejects.toMatchObject({ code: 'library/list_failed' });
  expect(view()).toMatchObject({ loading: false, error: expect.stringMatching(/./), items: { length: 100 } });
  await library.loadMore('music');
  expect(view()).toMatchObject({ error: undefined, finished: true, items: { length: 150 } });
});

test('a page without any files leads to the next one', async () => {
  const { drive, library, view } = await musicView(250);
  const match = drive.own('LibNewPageListGet');
  await drive.user.control('PUT', 'faults', [{ match, times: 1, fields: { FileItem_items: [] } }]);
  await library.loadMore('music');
  expect(view()).toMatchObject({ finished: true, items: { length: 150 } });
});

test('an answer that names no place to go on from is the last', async () => {
  const { drive, library, view } = await musicView(50);
  const fields = { finish_flag: 0, server_version: '' };
  await drive.user.control('PUT', 'faults', [{ match: drive.own('LibNewPageListGet'), fields }]);
  await library.refreshView('music');
  expect(view()).toMatchObject({ finished: true, items: { length: 50 } });
});

test('a file of which the service names no folder is listed all the same', async () => {
  const { drive, library, view } = await musicView(1);
  const match = drive.own('LibNewPageListGet');
  await drive.user.control('PUT', 'faults', [{ match, fields: { pdir_key: null } }]);
  await library.refreshView('music');
  expect(view().items).toMatchObject([{ pdirKey: '' }]);
});
