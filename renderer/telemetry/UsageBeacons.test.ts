import { expect, test, vi } from 'vitest';
import { UsageBeacons } from './UsageBeacons';

test.each([
  { when: 'somebody else has signed in since', uid: '700002', told: ['700002', 'open-1'] },
  { when: 'nobody has', uid: undefined, told: ['700001', null] },
])('before the page knows who is there, its launch counts for the right account when $when', async given => {
  vi.stubGlobal('requestIdleCallback', queueMicrotask);
  const sent = await new Promise<string[]>(send => {
    const beacons = new UsageBeacons({
      ...{ address: 'https://usage.test/kv', channel: '0', appId: 1, appVersion: '1' },
      currentAccount: () => ({ uin: '', uin_type: 'tolvo_openid' }),
      getCredential: async () =>
        given.uid ? { uid: given.uid, uidKey: 'key', harbelZtOpenid: 'open-1', savedAt: 1 } : null,
      read: () => JSON.stringify({ uin: '700001', uin_type: 'tolvo' }),
      write() {},
      send,
      sendLeaving() {},
    });
    beacons.add('harbel-launch-event');
  });
  const { searchParams } = new URL(sent[0]!);
  expect(['uin', 'openid'].map(name => searchParams.get(name))).toEqual(given.told);
});
