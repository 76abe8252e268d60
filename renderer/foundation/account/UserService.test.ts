import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAppStore } from '../../mainPage/appStore';
import { toUserInfoReply } from './UserApi';
import { UserService } from './UserService';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function userService() {
  const store = createAppStore();
  const api = {
    getUserInfo: vi.fn(async () => toUserInfoReply({ nick_name: '小港', total_space: 100 })),
    verifyPwd: vi.fn(),
    cloudConfigGet: vi.fn(async () => ({ items: [] })),
    cloudConfigSet: vi.fn(),
  };
  const session = { key: 1 };
  const service = new UserService({ api, dispatch: store.dispatch, getSessionKey: () => session.key });
  const fail = () => api.getUserInfo.mockRejectedValue(new Error('no answer'));
  return { service, api, session, fail, user: () => store.getState().user };
}

test('callers share one request, and the screens see the answer', async () => {
  const { service, api, user } = userService();
  const [first, second] = await Promise.all([service.fetchUserInfo(), service.fetchUserInfo()]);
  expect(first).toBe(second);
  expect(api.getUserInfo).toHaveBeenCalledTimes(1);
  expect(user()).toMatchObject({
    status: 'fulfilled',
    info: { nickName: '小港', vipDetail: { isVip: false } },
  });
});

test('after three failures in a row only a trial gets through for a minute', async () => {
  const { service, api, session, fail, user } = userService();
  fail();
  for (let attempt = 0; attempt < 3; attempt += 1)
    await expect(service.fetchUserInfo()).rejects.toThrow('获取用户信息失败');
  await expect(service.fetchUserInfo()).rejects.toThrow('已连续失败 3 次');
  expect(api.getUserInfo).toHaveBeenCalledTimes(3);
  expect(user()).toMatchObject({ status: 'rejected', errorMessage: 'no answer' });

  await expect(service.fetchUserInfo({ trial: true })).rejects.toThrow();
  expect(api.getUserInfo).toHaveBeenCalledTimes(4);
  vi.advanceTimersByTime(59_999);
  await expect(service.fetchUserInfo()).rejects.toThrow('已连续失败 3 次');
  vi.advanceTimersByTime(1);
  await expect(service.fetchUserInfo()).rejects.toThrow();
  expect(api.getUserInfo).toHaveBeenCalledTimes(5);

  session.key = 2;
  await expect(service.fetchUserInfo()).rejects.toThrow();
  expect(api.getUserInfo).toHaveBeenCalledTimes(6);
});

test('an answer for another session is dropped', async () => {
  const { service, session, user } = userService();
  const fetching = service.fetchUserInfo();
  session.key = 2;
  await expect(fetching).rejects.toMatchObject({ code: 'user/session_changed' });
  expect(user()).toMatchObject({ status: 'loading', info: null });
});

test.each([
  { reply: { harbel_flag: 0, harbel_vip_info: { super_vip: true, harbel_vip: true } }, vipType: 2 },
  { reply: { harbel_flag: 1, harbel_vip_info: { super_vip: true } }, vipType: 1 },
  { reply: { uin: '012' }, vipType: 0 },
  { reply: { uin: 123 as unknown as string, harbel_vip_info: { harbel_vip: true } }, vipType: 1, uin: '123' },
])('$reply is read as tier $vipType', ({ reply, vipType, uin }) =>
  expect(toUserInfoReply(reply)).toMatchObject({ vipType, ...(uin && { uin }) }),
);
