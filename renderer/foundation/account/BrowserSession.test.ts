import { expect, test, vi } from 'vitest';
import { createAppStore } from '../../mainPage/appStore';
import { BrowserSession } from './BrowserSession';
import { HeldSession } from './HeldSession';
import { toUserInfoReply } from './UserApi';

function browser() {
  const store = createAppStore();
  const site = { key: 'a', userScope: '' };
  const session = new HeldSession();
  const webSession = {
    getUserInfo: async () => toUserInfoReply({ uin: '7', nick_name: '小港' }),
    logout: vi.fn(async () => {}),
  };
  const held = new BrowserSession({
    session,
    options: { getWebSessionKey: () => site.key },
    dispatch: store.dispatch,
    userScopedStorage: { setUid: uid => void (site.userScope = uid) },
    switchUserScope: uid => void (site.userScope = uid),
  });
  const restore = () => held.restore(webSession, session.begin());
  return { held, site, webSession, restore, auth: () => store.getState().auth };
}

test('the session belongs to the key that the site had when it was found', async () => {
  const { held, site, restore, auth } = browser();
  expect(await restore()).toBe(true);
  expect([held.findUid(), site.userScope, auth().status]).toEqual(['7', '7', 'authenticated']);
  site.key = 'b';
  expect(held.findUid()).toBeUndefined();
  expect([site.userScope, auth().status]).toEqual(['', 'expired']);
});

test('a sign-out that the site refuses has to be made up for', async () => {
  const { held, webSession, restore, auth } = browser();
  await restore();
  webSession.logout.mockRejectedValueOnce(new Error('refused'));
  await expect(held.logout(webSession)).rejects.toThrow('退出登录未完成，请重试');
  expect([held.findUid(), held.isLogoutRequired]).toEqual([undefined, true]);
  await held.logout(webSession);
  expect([held.isLogoutRequired, auth().status]).toEqual([false, 'unauthenticated']);
});
