/*
 * Reads one sample answer through `JSON.parse` with the reviver of each listed manner and compares
 * the entire result, so that a field wrongly dropped, kept or rewritten shows.
 */
import { expect, test } from 'vitest';
import { type MannerName, saidIn } from './manners';

const link = { https_download_url: 'https://a/b' };
const answer = {
  retcode: 0,
  task_id: 'a7',
  list: [],
  page: { finish_flag: true, file_size: 0, uin: '7' },
  link,
};
const { page } = answer;

// In `terse` the empty list and the zero size go, but `retcode: 0` stays, since codes are exempt.
test.each<[MannerName, object]>([
  ['terse', { retcode: 0, task_id: 'a7', page: { finish_flag: true, uin: '7' }, link }],
  ['endUntold', { ...answer, page: { file_size: 0, uin: '7' } }],
  ['noEnd', { ...answer, page: { ...page, finish_flag: false } }],
  ['otherKinds', { ...answer, page: { finish_flag: 1, file_size: 0, uin: 7 } }],
  [
    'plainLinks',
    {
      ...answer,
      link: { https_download_url: '', download_url: 'https://a/b', org_speed: 500_000, speed_limit: 500_000 },
    },
  ],
])('the same answer in the manner "%s"', (name, said) => {
  expect(JSON.parse(JSON.stringify(answer), saidIn(name))).toEqual(said);
});
