import { expect, test } from 'vitest';
import type { SortSpec } from '../../fileList/kinds/itemOrder';
import type { AlbumPhoto } from '../records';
import { rowIndexesOf } from './photoLines';
import { type DateSection, groupPhotosByDate, sortPhotos } from './photoSections';
import type { DateGranularity } from './photoView';

const textOf = (sections: DateSection[]) =>
  sections
    .map(({ label, photos }) => `${label} ${photos.map(({ filename }) => filename).join('')}`)
    .join(', ');
const photo = (filename: string, taken: string | undefined, made = '2020-01-01 12:00') =>
  ({
    filename,
    takeTime: taken && new Date(taken).getTime(),
    ctime: new Date(made).getTime(),
  }) as AlbumPhoto;

const photos = [
  photo('a', '2024-05-01 23:59:59'),
  photo('b', '2024-05-01 00:00'),
  photo('c', '2024-04-30 23:59:59'),
  photo('d', undefined, '2024-04-30 12:00'),
  photo('e', '2023-12-31 23:59:59'),
  // Other clients may have added these since the list began to load.
  photo('f', '2024-05-01 12:00'),
  photo('g', '2024-05-01 00:00'),
  photo('h', '2025-01-01 00:00'),
];

test.each<[DateGranularity, string]>([
  ['day', '2025-01-01 h, 2024-05-01 afbg, 2024-04-30 cd, 2023-12-31 e'],
  ['month', '2025-01 h, 2024-05 afbg, 2024-04 cd, 2023-12 e'],
  ['year', '2025年 h, 2024年 afbgcd, 2023年 e'],
])('photos stand under their %s, the newest first', (granularity, sections) => {
  expect(textOf(groupPhotosByDate(photos, granularity))).toBe(sections);
});

test('photos without a date stand last, and the others under their own', () => {
  const undated = [{ filename: 'x' }, { filename: 'y', ctime: 1e17 }] as AlbumPhoto[];
  expect(textOf(groupPhotosByDate([...undated, ...photos], 'year'))).toBe(
    '2025年 h, 2024年 afbgcd, 2023年 e, 1970年 xy',
  );
});

test.each<[SortSpec, string]>([
  [{ sortBy: 'modifyTime', sortDir: 'desc' }, 'afbgcd'],
  [{ sortBy: 'modifyTime', sortDir: 'asc' }, 'dcbgfa'],
  [{ sortBy: 'name', sortDir: 'asc' }, 'abcdfg'],
])('%o orders the photos of each date', (sort, year) => {
  const [, ofYear] = sortPhotos(groupPhotosByDate(photos, 'year'), sort);
  expect(textOf([ofYear!])).toBe(`2024年 ${year}`);
});

test('screen readers count the lines of cards, and the headings between them', () => {
  const lines = [0, 7, 0, 0, 3].map(rowCount => ({ key: '', height: 1, rowCount }));
  expect(rowIndexesOf(lines, 3)).toEqual([1, 2, 5, 6, 7, 8]);
  expect(rowIndexesOf(lines, 1)).toEqual([1, 2, 9, 10, 11, 14]);
});
