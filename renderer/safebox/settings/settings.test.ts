import { beforeAll, expect, test, vi } from 'vitest';
import { makeConfig } from '../../../common/config';
import type { WebAnswer, WebRequest } from '../../../common/networkRecords';
import { makeAnswer, makeFailure, readRequest } from '../../../common/wire/envelope';
import { hadIndependentPassword } from '../../foundation/account/accountMemory';
import { UserScopedStorage } from '../../foundation/account/UserScopedStorage';
import { md5Hex } from '../../foundation/crypto';
import { IndependentPassword } from './IndependentPassword';
import { maskMail, maskPhone } from './masks';
import { changeProblem, passwordProblem } from './passwordProblem';

test.each([
  [maskPhone, '13800138000', '138****8000'],
  [maskPhone, '1380013', '1380013'],
  [maskPhone, '138****8000', '138****8000'],
  [maskMail, 'annabe@example.com', 'ann***@example.com'],
  [maskMail, 'ann@example.com', 'ann@example.com'],
  [maskMail, 'an***@example.com', 'an***@example.com'],
  [maskMail, 'nobody', 'nobody'],
])('%o shows %s as %s', (mask, text, shown) => {
  expect(mask(text)).toBe(shown);
});

test.each([
  ['', '', '请输入密码'],
  ['12345', '12345', '密码长度不能少于6位'],
  ['123456', '123457', '两次输入的密码不一致'],
  ['      ', '      ', ''],
])('as a first password, "%s" and "%s" give "%s"', (password, repeated, problem) => {
  expect(passwordProblem({ password, repeated })).toBe(problem);
});

test.each([
  ['', '', 'secret', '请输入新密码'],
  ['12345', '12345', 'secret', '新密码长度不能少于6位'],
  ['secret', 'other', 'secret', '新密码不能与当前密码相同'],
  ['secret', 'other', undefined, '两次输入的新密码不一致'],
  ['Secret', 'Secret', 'secret', ''],
])('"%s" and "%s" in place of "%s" give "%s"', (password, repeated, current, problem) => {
  expect(changeProblem({ password, repeated }, current)).toBe(problem);
});

beforeAll(() => {
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 (X11; Linux x86_64)' });
  vi.stubGlobal('location', { protocol: 'http:' });
  globalThis.vdBuild = makeConfig(1);
});

/** What outlives the client, of an account that is signed in. */
function machineOf(uid: string) {
  const entries = new Map<string, string>();
  const storage = {
    getString: (key: string) => entries.get(key),
    setString: (key: string, value: string) => void entries.set(key, value),
    removeKey: (key: string) => void entries.delete(key),
  };
  return { storage, auth: { getCredential: async () => ({ uid }) } as never };
}

/** The password of an account whose service answers like this. */
function passwordAt(answer: Omit<WebAnswer, 'headers'>) {
  const sent: WebRequest[] = [];
  const request = async (call: WebRequest) => {
    sent.push(call);
    return { ...answer, headers: {} };
  };
  const cookie = { set() {}, delete() {} };
  const needs = { network: { request } as never, cookie, ...machineOf('7') };
  return { sent, password: new IndependentPassword(needs) };
}

test('only digests of the independent password leave the page', async () => {
  const { password, sent } = passwordAt({ status: 200, body: makeAnswer('PwdModify', {}) });
  await password.change('old one', 'new one');
  expect(sent[0]!.url).toBe('http://www.harbel.localhost:1/webapp/json/harbelPwd/PwdModify');
  expect(readRequest('PwdModify', sent[0]!.body)).toMatchObject({
    header: { cmd: 11004, type: 1 },
    data: { old_pwd_md5: md5Hex('old one'), new_pwd_md5: md5Hex('new one') },
  });
});

test.each([
  { when: 'no answer comes', status: 0, body: { error: 'x' }, says: '网络请求失败 (0)' },
  { when: 'a gateway fails', status: 502, body: null, says: '网络请求失败 (502)' },
  { when: 'it says why', status: 200, body: makeFailure(1902, '密码错误'), says: '密码错误' },
  { when: "it doesn't", status: 200, body: makeFailure(1902, ''), says: '删除失败 (1902)' },
  { when: 'something else answers', status: 200, body: [], says: '服务器返回的数据有误，请稍后重试' },
])('the independent password stays when $when', async ({ status, body, says }) => {
  const { password } = passwordAt({ status, body });
  await expect(password.remove('secret')).rejects.toThrow(says);
});

test('what was done with the independent password counts when only the answer got lost', async () => {
  const answers: Record<string, object> = { PwdVerify: { pwd_token: 'new' }, PwdQuery: { pwd_open: false } };
  const request = async ({ url }: WebRequest) => {
    const name = url.split('/').at(-1)!;
    return answers[name] ? { status: 200, body: makeAnswer(name, answers[name]) } : { status: 0, body: null };
  };
  const cookie = { set: vi.fn(), delete: vi.fn() };
  const machine = machineOf('7');
  const password = new IndependentPassword({ network: { request } as never, cookie, ...machine });
  await password.set('old one');
  const storage = new UserScopedStorage(machine.storage);
  storage.setUid('7');
  // The next start may have no network, and nobody else has been told yet.
  expect(hadIndependentPassword(storage)).toBe(true);
  await password.change('old one', 'new one');
  expect(cookie.set.mock.calls.map(([, token]) => token)).toEqual(['new', 'new']);
  await password.remove('new one');
  expect(cookie.delete).toHaveBeenCalledOnce();
});
