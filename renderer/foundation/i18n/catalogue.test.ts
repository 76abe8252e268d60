import { expect, test } from 'vitest';
import { serverTexts } from './serverTexts';
import { uiTexts } from './uiTexts';

const areas = import.meta.glob<Record<string, Record<string, string>>>('./texts/*.ts', { eager: true });
const catalogues = [...Object.values(areas).flatMap(area => Object.values(area)), serverTexts];
const texts = catalogues.flatMap(catalogue => Object.entries(catalogue));

/** Without the words that go with a count. */
const placeholders = (text: string) => (text.match(/{{\w+}}/g) ?? []).sort().join();

test('every text has an English form with the same placeholders and no Chinese in it', () => {
  const faulty = texts.filter(
    ([chinese, english]) =>
      !english ||
      /[\p{Script=Han}\u3000-\u303F\uFF00-\uFFEF]/u.test(english) ||
      placeholders(chinese) !== placeholders(english),
  );
  expect(faulty).toEqual([]);
});

test('every text stands in one place only', () => {
  const keys = texts.map(([chinese]) => chinese);
  expect(keys.filter((key, index) => keys.indexOf(key) !== index)).toEqual([]);
  expect(new Set(keys)).toEqual(new Set(Object.keys({ ...uiTexts, ...serverTexts })));
});
