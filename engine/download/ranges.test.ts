import { expect, test } from 'vitest';
import { halfWay, type Range, shareOut } from './ranges';

const text = (ranges: Range[]) => ranges.map(({ start, end }) => `${start}-${end}`).join(' ');

for (const { missing, count, shares } of [
  { missing: [{ start: 0, end: 95 }], count: 4, shares: '0-20 20-50 50-70 70-95' },
  { missing: [{ start: 0, end: 15 }], count: 4, shares: '0-10 10-15' },
  { missing: [{ start: 0, end: Number.POSITIVE_INFINITY }], count: 4, shares: '0-Infinity' },
  {
    missing: [
      { start: 10, end: 20 },
      { start: 30, end: 90 },
    ],
    count: 3,
    shares: '10-20 30-60 60-90',
  },
])
  test(`${text(missing)} is shared out to ${count} connections as ${shares}`, () => {
    const blockSize = missing[0]!.end === Number.POSITIVE_INFINITY ? Number.POSITIVE_INFINITY : 10;
    expect(text(shareOut(missing, count, blockSize))).toBe(shares);
  });

for (const { start, end, middle } of [
  { start: 3, end: 95, middle: 50 },
  { start: 3, end: 30, middle: 20 },
  { start: 3, end: 20, middle: undefined },
])
  test(`of ${start}-${end} another connection takes what follows ${middle}`, () => {
    expect(halfWay({ start, end }, 10)).toBe(middle);
  });
