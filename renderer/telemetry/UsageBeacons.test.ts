import { expect, test, vi } from 'vitest';
import { UsageBeacons } from './UsageBeacons';

test.each([
  { whose: 'the account that it is about', uid: '700001', openid: 'open-1' },
  { whose: 'another account', uid: '700002', openid: null },
])('before the page knows of a sign-in, a credential of $whose gives the openid $openid', async given => {
  vi.stubGlobal('requestIdleCallback', queueMicrotask);
  const sent = await new Promise<string[]>(send => {
    const beacons = new UsageBeacons({
      ...{ address: 'https://usage.test/kv', channel: '0', appId: 1, appVersion: '1' },
      currentAccount: () => ({ uin: '', uin_type: 'tolvo_openid' }),
      getCredential: async () => ({ uid: given.uid, uidKey: 'key', harbelZtOpenid: 'open-1', savedAt: 1 }),
      read: () => JSON.stringify({ uin: '700001', uin_type: 'tolvo' }),
      write() {},
      send,
      sendLeaving() {},
    });
    beacons.add('harbel-launch-event');
  });
  expect(new URL(sent[0]!).searchParams.get('openid')).toBe(given.openid);
});
