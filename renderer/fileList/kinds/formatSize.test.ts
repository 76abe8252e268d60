import { expect, test } from 'vitest';
import { formatSize } from './formatSize';

test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1536, '1.50 KB'],
  [1024 ** 2 - 1, '1024.00 KB'],
  [1024 ** 2, '1.00 MB'],
  [5000 * 1024 ** 4, '5000.00 TB'],
  [-1, '-'],
  [Number.NaN, '-'],
  [undefined, '-'],
])('%s bytes are shown as "%s"', (bytes, text) => expect(formatSize(bytes)).toBe(text));
