import { expect, test } from 'vitest';
import { withoutCharacter, withTyped } from './codeEditing';
import { mapShareItems } from './mapShareItems';
import { shareExpiryText } from './shareRows';

test.each([
  { code: 'abc123', place: 2, typed: 'cX', becomes: 'abx123' },
  { code: 'abc', place: 5, typed: 'd', becomes: 'abcd' },
  { code: 'abc123', place: 5, typed: '3é-', becomes: 'abc123' },
  { code: 'Ab12cd78', place: 7, typed: '8z', becomes: 'Ab12cd7z' },
  { code: 'abc', place: 1, typed: '中 ', becomes: undefined },
])('typed "$typed" into place $place, the code $code becomes $becomes', ({ code, place, typed, becomes }) => {
  expect(withTyped(code, place, typed, Math.max(6, code.length))).toBe(becomes);
});

test('what follows an erased character moves up', () => {
  expect(withoutCharacter('abc123', 2)).toBe('ab123');
});

const secondsTo = (date: Date) => Math.floor(date.getTime() / 1000);
const noonIn = (days: number) => {
  const date = new Date();
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, 12, 5);
};

test.each([
  { expired: 0, left: -1, text: '永久有效' },
  { expired: 0, left: 0, text: '已过期' },
  { expired: secondsTo(noonIn(0)), left: 0, text: '今天 12:05' },
  { expired: secondsTo(new Date(2001, 1, 3, 4, 5)), left: 9, text: '2001-02-03 04:05' },
])('a link with $left seconds left that ends at $expired shows "$text"', ({ expired, left, text }) => {
  expect(shareExpiryText(expired, left)).toBe(text);
});

test.each([
  { left: undefined, expired: secondsTo(noonIn(-1)), is: 'over' },
  { left: undefined, expired: secondsTo(noonIn(1)), is: 'open' },
  { left: undefined, expired: 0, is: 'open' },
  { left: 0, expired: 0, is: 'over' },
])('a link that ends at $expired with $left seconds left is $is', ({ left, expired, is }) => {
  const sent = { remain_time: left, harbel_share_auth_info: { expired_time: expired } };
  expect(mapShareItems([sent]).map(({ remainTime }) => remainTime)).toEqual([is === 'over' ? 0 : -1]);
});
