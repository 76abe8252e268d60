import { expect, test } from 'vitest';
import { mapSearchResult } from './mapSearchResult';
import type { SearchHit } from './records';
import { suggestionsOf } from './suggestionsOf';

test.each([
  { files: 10, notes: 10, shown: 'fffnn' },
  { files: 1, notes: 10, shown: 'fnnnn' },
  { files: 10, notes: 0, shown: 'fffff' },
  { files: 10, notes: 1, shown: 'ffffn' },
  { files: 2, notes: 1, shown: 'ffn' },
])('of $files files and $notes notes, $shown are suggested', ({ files, notes, shown }) => {
  const hits = (type: string, count: number) =>
    Array<SearchHit>(count).fill({ type } as unknown as SearchHit);
  expect(
    suggestionsOf(hits('f', files), hits('n', notes))
      .map(({ type }) => type)
      .join(''),
  ).toBe(shown);
});

test('what a result does not hold, or no client knows, is left out', () => {
  const page = mapSearchResult({
    search_result_list: [
      { type: 1 },
      { type: 7, file_item: {} },
      { type: 3, note_item: { note_id: 'n', title: '笔记', abstract: '全文' } },
    ],
    finish_flag: 1 as unknown as true,
  });
  expect(page).toMatchObject({
    hasMore: false,
    total: 0,
    hits: [{ type: 'note', key: 'n', summary: '全文' }],
  });
  expect(mapSearchResult({}).hasMore).toBe(true);
});
