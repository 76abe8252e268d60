import { expect, test } from 'vitest';
import { validateFileName } from './validateFileName';

test.each([
  ['a.txt', ''],
  ['', '文件名不能为空'],
  ['a'.repeat(255), ''],
  ['a'.repeat(256), '文件名不能超过 255 个字符'],
  ...Array.from('\\:*?/"<>|', sign => [`a${sign}b`, '文件名不能包含以下字符：\\ : * ? / " < > |']),
])('the name %j is told: "%s"', (name, message) => {
  expect(validateFileName(name!)).toBe(message);
});
