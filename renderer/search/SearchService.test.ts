import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { startTestCloud, type TestCloud } from '../../cloud/testCloud';
import { openTestDrive } from '../../e2e/testDrive';
import { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { createPageStorage } from '../foundation/platform/pageStorage';
import { createRequestService } from '../foundation/request/RequestService';
import { SearchApi } from './SearchApi';
import { SearchService } from './SearchService';
import type {} from './searchSlice';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterEach(() => cloud.client().control('POST', 'reset'));
afterAll(() => cloud.stop());

/** A page of an account with "文件 1.txt" and so on. */
async function searchingPage(files: number) {
  const drive = await openTestDrive(cloud, files);
  const { apiClient, store } = drive.start();
  const api = new SearchApi(createRequestService({ apiClient }));
  const storage = new UserScopedStorage(createPageStorage());
  const list = () => store.getState().search;
  return {
    drive,
    search: new SearchService({ api, store, storage }),
    list,
    names: () => list().items.map(({ name }) => name),
  };
}

test('an answer that comes after that of a newer search changes nothing', async () => {
  const { drive, search, list, names } = await searchingPage(60);
  await search.search('文件');
  let release = () => {};
  const gate = new Promise<void>(resolve => {
    release = resolve;
  });
  let slow = 3;
  drive.beforeCall = () => (slow-- > 0 ? gate : undefined);
  const late = [search.loadMore(), search.search('文'), search.search('1')];
  await search.search('文件 42');
  release();
  await Promise.all(late);
  expect(names()).toEqual(['文件 42.txt']);
  expect(list()).toMatchObject({ keyword: '文件 42', status: 'loaded', total: 1, loadingMore: false });
});

test('a first page of hits that this client does not know leads to the others', async () => {
  const { drive, search, names } = await searchingPage(60);
  const match = drive.own('FileSearchbyKeyWord');
  await drive.user.control('PUT', 'faults', [{ match, times: 1, fields: { type: 4 } }]);
  await search.search('文件');
  expect(names()).toHaveLength(10);
});

test('an answer that names no place to go on from is the last, and no hit comes twice', async () => {
  const { drive, search, names } = await searchingPage(3);
  const fields = { finish_flag: 0, server_context: '' };
  await drive.user.control('PUT', 'faults', [{ match: drive.own('FileSearchbyKeyWord'), fields }]);
  await search.search('文件');
  await search.loadMore();
  expect(names()).toHaveLength(3);
});

test('a page without hits is the last, also when the service does not say so', async () => {
  const { drive, search, list } = await searchingPage(60);
  await search.search('文件');
  const fields = { search_result_list: [], finish_flag: 0, server_context: 'end' };
  await drive.user.control('PUT', 'faults', [{ match: drive.own('FileSearchbyKeyWord'), times: 9, fields }]);
  await search.loadMore();
  expect(list()).toMatchObject({ hasMore: false, items: { length: 50 } });
});

test('a failed search leaves only what was found for the same keyword', async () => {
  const { drive, search, list, names } = await searchingPage(60);
  await search.search('文件');
  await drive.refuse('FileSearchbyKeyWord', 1000);
  for (const { again, left } of [
    { again: () => search.loadMore(), left: 50 },
    { again: () => search.search('文件'), left: 50 },
    { again: () => search.search('1'), left: 0 },
  ]) {
    await expect(again()).rejects.toMatchObject({ code: 'search/failed' });
    expect(names()).toHaveLength(left);
    expect(list()).toMatchObject({ status: 'error', loadingMore: false });
    expect(list().error).toBeTruthy();
  }
});

test('the last ten keywords are kept, each once', async () => {
  const { search, list } = await searchingPage(0);
  for (const keyword of [...'abcdefghij', ' i ', '  ', 'k']) search.addHistory(keyword);
  expect(list().history.join('')).toBe('kijhgfedcb');
  expect(search.getHistory()).toEqual(list().history);
  search.forgetNames(['JAB.txt']);
  expect(search.getHistory().join('')).toBe('kihgfedc');
  search.clearHistory();
  expect(search.getHistory()).toEqual([]);
});
