import { expect, test } from 'vitest';
import { makeConfig } from '../../common/config';
import { makeAnswer } from '../../common/wire/envelope';
import { harbelOrdiskClient as drive } from '../../common/wire/harbelOrdiskClient';
import type { SessionResponse } from '../../shell/types';
import { createNetDiagWebapp } from './cloud';

test('a name with an apostrophe may come escaped', async () => {
  const text = JSON.stringify(makeAnswer(drive.DiskUserInfoGet.name, { nick_name: "O'Neil" }));
  const body = new TextEncoder().encode(text.replace("'", "\\'"));
  const webapp = createNetDiagWebapp({
    session: { request: async () => ({ status: 200, headers: {}, body }) as SessionResponse },
    config: makeConfig(1),
    credentials: { loadCredential: () => ({ uid: '7', uidKey: 'k', savedAt: 1 }) },
    webRequests: { readSessionToken: async () => null },
  });
  expect(await webapp!(drive.DiskUserInfoGet, {})).toEqual({ nick_name: "O'Neil" });
});
