import { expect, test } from 'vitest';
import { textParts } from './textParts';

test.each([
  { what: 'nothing', text: '' },
  { what: 'many lines', text: '一行字\n'.repeat(50_000), ends: '\n' },
  { what: 'one long line', text: '{"id":1},'.repeat(50_000) },
  { what: 'characters of two units', text: `a${'😀'.repeat(50_000)}` },
])('$what is cut into parts that are the same text', ({ text, ends = '' }) => {
  const parts = textParts(text);
  expect(parts.join('')).toBe(text);
  expect(parts.every(part => part.length <= 16 * 1024 && part.endsWith(ends) && part.isWellFormed())).toBe(
    true,
  );
});
