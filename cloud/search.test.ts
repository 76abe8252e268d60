import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileSearch, type SearchAnswer } from '../common/wire/harbelFileSearch';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const search = (user: CloudClient, key_word: string, { local_context = '', count = 50 } = {}) =>
  user.call(harbelFileSearch.FileSearchbyKeyWord, { key_word, local_context, type: 0, suffix: 0, count });
const namesOf = ({ search_result_list }: SearchAnswer) =>
  search_result_list.map(({ file_item, dir_item }) => file_item?.filename ?? dir_item?.dir_name);

test('a part of a name is found as it is written, in any case and any folder', async () => {
  const user = await cloud.user();
  const create = (parent: string, name: string) => createFolder(user, parent, name);
  const above = await create(user.main, '季度报告 100%');
  await create(above, 'a_b ÄRGER');
  const gone = await create(user.main, '旧报告');
  await create(gone, '报告');
  await user.call(drive.DiskDirFileBatchDeleteEx, {
    dir_list: [{ dir_key: gone, pdir_key: user.main }],
    file_list: [],
  });

  const stranger = await cloud.user();
  for (const [keyword, names] of [
    ['报告', ['季度报告 100%']],
    ['A_B', ['a_b ÄRGER']],
    ['ärger', ['a_b ÄRGER']],
    ['%', ['季度报告 100%']],
    ['_', ['a_b ÄRGER']],
    ['\\', []],
    ['Harbel', []],
    ['', []],
  ] as const) {
    expect.soft(namesOf(await search(user, keyword)), keyword).toEqual(names);
    expect.soft(namesOf(await search(stranger, keyword)), keyword).toEqual([]);
  }
});

test('no page repeats or leaves out a hit, whatever comes and goes meanwhile', async () => {
  const user = await cloud.user();
  await user.fill('/a', 7);
  const first = await search(user, '.TXT', { count: 3 });
  expect([first.total_number, first.finish_flag]).toEqual([7, false]);
  await user.fill('/b', 2);
  const { file_id, pdir_key } = first.search_result_list[2]!.file_item!;
  await user.call(drive.DiskDirFileBatchDeleteEx, { dir_list: [], file_list: [{ file_id, pdir_key }] });
  const rest = await search(user, '.TXT', { count: 4, local_context: first.server_context });
  expect(new Set([...namesOf(first), ...namesOf(rest)]).size).toBe(7);
  expect(rest.finish_flag).toBe(true);
});
