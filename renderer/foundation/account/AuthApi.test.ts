import { expect, test } from 'vitest';
import { AuthApi } from './AuthApi';

const api = (reply: unknown) => new AuthApi({ rest: async <Answer>() => reply as Answer });

test.each([
  {
    reply: { retcode: 0, data: { uid: 7, uid_key: 'k', expires_in: 60 } },
    ticket: { uid: '7', expiresIn: 60 },
  },
  { reply: { ret: 0 }, error: 'get_ticket 响应缺少 data 字段' },
  { reply: { ret: 5, msg: 'used up' }, error: 'get_ticket 失败: used up (ret=5)' },
  { reply: null, error: 'get_ticket 响应为空' },
])('a ticket reply $reply', async ({ reply, ticket, error }) => {
  const asking = api(reply).getTicket('yelk', 'code', '1');
  if (error) await expect(asking).rejects.toThrow(error);
  else expect(await asking).toMatchObject(ticket as object);
});

test('the code for a jump may stand in either place', async () => {
  expect(await api({ ret: 0, data: { code: 'c' } }).genHarbelCode()).toBe('c');
  await expect(api({ ret: 0, result: {} }).genHarbelCode()).rejects.toThrow(
    'gen_harbel_code 响应缺少 code 字段',
  );
});
