import { expect, test } from 'vitest';
import { flipFirstLetterCase, isCaseSensitiveVolume, pathComparisonKey } from './pathComparisonKey';

test.for([
  { platform: 'win32', a: 'C:\\Ä.TXT', b: 'c:\\A\u0308.txt', isSame: true },
  { platform: 'linux', a: '/data/Movie.mkv', b: '/data/movie.mkv', isSame: false },
] as const)('on $platform $a and $b are the same file: $isSame', ({ platform, a, b, isSame }) => {
  expect(pathComparisonKey(a, platform) === pathComparisonKey(b, platform)).toBe(isSame);
});

/** Entries of two volumes: device and inode by path. */
const volume = (entries: Record<string, [dev: bigint, ino: bigint]>) => (file: string) => {
  const [dev, ino] = entries[file] ?? [];
  return dev === undefined ? undefined : { dev, ino: ino! };
};

test.for([
  {
    when: 'the name in the other case is the same entry',
    entries: { '/': [1n, 1n], '/v': [2n, 1n], '/v/abc': [2n, 5n], '/v/Abc': [2n, 5n] },
    isSensitive: false,
  },
  {
    when: 'the name in the other case is missing',
    entries: { '/': [1n, 1n], '/v': [2n, 1n], '/v/abc': [2n, 5n] },
    isSensitive: true,
  },
  {
    when: 'only a folder above has letters',
    entries: { '/v': [2n, 1n], '/V': [2n, 1n], '/v/12': [2n, 5n] },
    file: '/v/12/3.bin',
    isSensitive: false,
  },
  {
    when: 'the volume has no entry with letters',
    entries: { '/': [1n, 1n], '/v': [1n, 2n], '/v/12': [2n, 5n] },
    file: '/v/12/3.bin',
    isSensitive: false,
  },
  {
    when: 'only the system folder can be asked',
    entries: { '/': [1n, 1n], '/System': [1n, 2n] },
    isSensitive: true,
  },
] as { when: string; entries: Record<string, [bigint, bigint]>; file?: string; isSensitive: boolean }[])(
  'a volume minds the case when $when: $isSensitive',
  ({ entries, file = '/v/abc/new.bin', isSensitive }) => {
    const cache = new Map<bigint, boolean>();
    expect(isCaseSensitiveVolume(file, volume(entries), cache)).toBe(isSensitive);
  },
);

test('the first letter changes its case', () => {
  expect(['abc', '1a', 'Éa', '123'].map(flipFirstLetterCase)).toEqual(['Abc', '1A', 'éa', undefined]);
});
