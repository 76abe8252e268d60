import { expect, test } from 'vitest';
import { RequestProtocolError } from '../../foundation/errors';
import { passwordFailureText } from './passwordFailureText';

test.for([
  [1902, '密码错误，请重新输入'],
  [1903, '密码错误，请重新输入'],
  [1905, '独立密码操作过于频繁，请稍后重试'],
] as const)('a password that the service refuses with %i: "%s"', ([ret, text]) => {
  const refusal = new RequestProtocolError({ ret, protocol: '', cmdName: '', cmd: 0 });
  expect(passwordFailureText(refusal)).toBe(text);
});
