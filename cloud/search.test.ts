import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileSearch, type SearchAnswer } from '../common/wire/harbelFileSearch';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { NoteClient } from './client/NoteClient';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const search = (
  user: CloudClient,
  key_word: string,
  { local_context = '', count = 50, type = 0 as 0 | 10 } = {},
) => user.call(harbelFileSearch.FileSearchbyKeyWord, { key_word, local_context, type, suffix: 0, count });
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

test('notes are found by title and words, page by page', async () => {
  const user = await cloud.user();
  const notes = new NoteClient(user);
  await notes.add('<p>ÄRGER</p>', { title: 'a' });
  await notes.add(`${'无关 '.repeat(50)}<b>Är</b>ger &amp; 100%`, { title: 'b' });
  await notes.add('<p class="ärger">', { title: 'c' });
  await notes.add('', { title: 'd ärger' });
  await notes.remove(await notes.add('ärger'));

  const first = await search(user, 'Ärger', { type: 10, count: 2 });
  const rest = await search(user, 'Ärger', { type: 10, local_context: first.server_context });
  const titles = ({ search_result_list }: SearchAnswer) =>
    search_result_list.map(({ type, note_item }) => [type, note_item!.note_basic_info!.note_title]);
  expect([first, rest].map(titles)).toEqual([
    [
      [3, 'd ärger'],
      [3, 'b'],
    ],
    [[3, 'a']],
  ]);
  expect([first, rest].map(page => [page.total_number, page.finish_flag])).toEqual([
    [3, false],
    [3, true],
  ]);
  expect(first.search_result_list[1]!.search_high_light_info.summary).toMatch(/^.{20}Ärger & 100%$/);
  for (const [keyword, count] of [
    ['无关', 1],
    ['%', 1],
    ['_', 0],
    ['&amp;', 0],
  ] as const) {
    expect.soft((await search(user, keyword, { type: 10 })).total_number, keyword).toBe(count);
  }
});
