import { expect, test } from 'vitest';
import { isContact } from './contacts';

test.each([
  ['phone', '13800138000', true],
  ['phone', ' 13800138000 ', true],
  ['phone', '12800138000', false],
  ['phone', '138001380001', false],
  ['mail', 'ann.b_c-d@mail.example.com', true],
  ['mail', 'Ann@EXAMPLE.com', true],
  ['mail', 'ann..b@example.com', true],
  ['mail', '.ann@example.com', false],
  ['mail', 'ann@e.com', false],
  ['mail', 'ann@-example.com', false],
  ['mail', 'ann@example', false],
] as const)('as a %s, %j can get codes: %s', (kind, text, expected) => {
  expect(isContact(kind, text)).toBe(expected);
});

test('a long text that is no address is told from one at once', () => {
  const before = process.cpuUsage();
  expect(isContact('mail', 'a'.repeat(10_000))).toBe(false);
  expect(isContact('mail', `a@${'a-'.repeat(5000)}`)).toBe(false);
  expect(process.cpuUsage(before).user).toBeLessThan(200_000);
});
