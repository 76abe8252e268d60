import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeConfig } from '../../../common/config';
import type { CredentialRecord } from '../../../common/credential';
import { createAppStore } from '../../mainPage/appStore';
import { SessionExpiredError } from '../errors';
import type { PlatformAdapter } from '../platform/PlatformAdapter';
import { AuthService, type AuthServiceOptions, signInSettingsOf } from './AuthService';
import { toUserInfo, toUserInfoReply } from './UserApi';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const account: CredentialRecord = { uid: '7', uidKey: 'key', savedAt: 1 };
const reply = toUserInfoReply({ nick_name: '小港' });

function page(
  credential: CredentialRecord | null,
  getUserInfo: () => Promise<typeof reply>,
  more: Partial<AuthServiceOptions> = {},
) {
  const store = createAppStore();
  const host = { getCredential: vi.fn(async () => credential), logout: vi.fn(async () => {}) };
  const heard = { onLoginSuccess: vi.fn(), onDesktopSessionVerified: vi.fn() };
  const authApi = { genHarbelCode: vi.fn(async () => 'code'), verifyCode: vi.fn(), getTicket: vi.fn() };
  const service = new AuthService({
    authApi,
    userApi: { getUserInfo: vi.fn(getUserInfo) },
    platform: {
      runtime: { kind: 'desktop', is: (kind: string) => kind === 'desktop' },
      auth: host,
      cookie: { set() {}, delete() {} },
    } as unknown as PlatformAdapter,
    dispatch: store.dispatch,
    settings: signInSettingsOf(makeConfig(1, { jumpAddress: 'https://jump.test' })),
    ...heard,
    ...more,
  });
  return {
    service,
    host,
    authApi,
    ...heard,
    auth: () => store.getState().auth,
    user: () => store.getState().user,
  };
}

const refused = async () => Promise.reject(new SessionExpiredError());
const unreachable = async () => Promise.reject(new Error('no answer'));

test('a session that the service accepts is restored once for all who ask', async () => {
  const { service, host, auth, onLoginSuccess, onDesktopSessionVerified } = page(account, async () => reply);
  expect(await Promise.all([service.restoreSession(), service.restoreSession()])).toEqual([true, true]);
  await vi.advanceTimersByTimeAsync(0);
  expect(host.getCredential).toHaveBeenCalledTimes(1);
  expect(auth()).toMatchObject({ status: 'authenticated', user: { uin: '7', nickname: '小港' } });
  expect([onLoginSuccess, onDesktopSessionVerified].map(heard => heard.mock.calls)).toEqual([
    [['7']],
    [['7']],
  ]);
});

test('whoever asks while the service is asked waits for its answer, too', async () => {
  let refuse = () => {};
  const answer = () => new Promise<never>((_, reject) => (refuse = () => reject(new SessionExpiredError())));
  const { service } = page(account, answer);
  const first = service.restoreSession();
  await vi.advanceTimersByTimeAsync(0);
  const second = service.restoreSession();
  refuse();
  expect(await Promise.all([first, second])).toEqual([false, false]);
});

test.each([
  { when: 'nobody is signed in', credential: null, asked: 0 },
  { when: 'the service refuses the session', credential: account, asked: 1 },
])('without a session the page stays closed: $when', async ({ credential, asked }) => {
  const { service, host, auth } = page(credential, refused);
  expect(await service.restoreSession()).toBe(false);
  expect(auth().status).toBe('unauthenticated');
  expect(host.logout).toHaveBeenCalledTimes(asked);
});

test('a service that cannot be reached locks nobody out, and the name comes later', async () => {
  const fetchUserInfo = vi
    .fn<() => Promise<typeof reply>>()
    .mockRejectedValueOnce(new Error('1'))
    .mockRejectedValueOnce(new Error('2'))
    .mockResolvedValue(reply);
  const { service, auth, onDesktopSessionVerified } = page(account, unreachable, { fetchUserInfo });
  expect(await service.restoreSession()).toBe(true);
  expect(auth().user?.nickname).toBe('');
  await vi.advanceTimersByTimeAsync(3999);
  expect(fetchUserInfo).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(auth().user?.nickname).toBe('小港');
  expect(onDesktopSessionVerified).toHaveBeenCalledTimes(1);
});

test('an account that this machine knows enters before the service has answered, and leaves if it refuses', async () => {
  let refuse = () => {};
  const answer = () => new Promise<never>((_, reject) => (refuse = () => reject(new SessionExpiredError())));
  const known = { ...toUserInfo(reply), usedSpace: 5 };
  const { service, host, auth, user } = page(account, answer, { recallUser: () => known });
  expect(await service.restoreSession()).toBe(true);
  expect([auth().status, user().info]).toEqual(['authenticated', known]);
  // Some other request was refused, which says nothing yet.
  service.handleSessionExpired();
  expect(host.logout).not.toHaveBeenCalled();
  refuse();
  await vi.advanceTimersByTimeAsync(0);
  expect(host.logout).toHaveBeenCalledTimes(1);
});

test('reports of expiry count only after 15 s, and once', async () => {
  const { service, host } = page(account, async () => reply);
  await service.restoreSession();
  const generation = service.getSessionGeneration();
  vi.advanceTimersByTime(14_000);
  service.handleSessionExpired();
  expect(host.logout).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  service.handleSessionExpired();
  service.handleSessionExpired();
  expect(host.logout).toHaveBeenCalledTimes(1);
  expect(service.getSessionGeneration()).toBe(generation + 1);
  expect(await service.restoreSession()).toBe(false);
});

test('an answer for a session that has ended changes nothing', async () => {
  let answer = (_reply: typeof reply) => {};
  const { service, auth } = page(account, () => new Promise(resolve => (answer = resolve)));
  const restoring = service.restoreSession();
  await vi.advanceTimersByTimeAsync(0);
  await service.logout();
  answer(reply);
  expect(await restoring).toBe(false);
  expect(auth().status).toBe('unauthenticated');
});

test('jump addresses sign the person in, or stay what they were', async () => {
  const signedIn = { ...account, harbelYelkAccessToken: 'at' };
  const { service, authApi } = page(signedIn, async () => reply);
  expect(await service.buildAuthJumpUrl('https://harbel.test/vip')).toBe('https://harbel.test/vip');
  await service.restoreSession();
  const { origin, searchParams } = new URL(await service.buildAuthJumpUrl('https://harbel.test/vip'));
  expect(origin).toBe('https://jump.test');
  expect([...searchParams.keys()]).toEqual(['from', 's_url', 'code', 'token']);
  expect(service.buildChannelTicketJson(signedIn)).toBe('{"harbel_yelk_access_token":"at"}');
  authApi.genHarbelCode.mockRejectedValue(new Error('refused'));
  expect(await service.buildAuthJumpUrl('https://harbel.test/vip')).toBe('https://harbel.test/vip');
});
