import { expect, test } from 'vitest';
import { highlightKeyword } from './highlightKeyword';

test.each([
  ['REPORTReport', 'report', '[REPORT][Report]'],
  ['a 100% (b).txt', '% (B)', 'a 100[% (b)].txt'],
  ['İstanbul 报告', '报', 'İstanbul [报]告'],
  ['name', '', 'name'],
])('in "%s", "%s" is marked: %s', (text, keyword, marked) => {
  const pieces = highlightKeyword(text, keyword);
  expect(pieces.map(({ text, isMarked }) => (isMarked ? `[${text}]` : text)).join('')).toBe(marked);
});
