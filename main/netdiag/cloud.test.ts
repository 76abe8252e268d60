import { expect, test } from 'vitest';
import { makeConfig } from '../../common/config';
import { makeAnswer } from '../../common/wire/envelope';
import { harbelOrdiskClient as drive } from '../../common/wire/harbelOrdiskClient';
import type { SessionResponse } from '../../shell/types';
import { applyUpload, createNetDiagWebapp, listCloudDir, type Webapp } from './cloud';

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

test.for([
  [undefined, 200],
  [undefined, 50],
  [0, 200],
])(
  'a page is the last one only when it says so, or brings nothing new (%s, %i)',
  async ([finish_flag, count]) => {
    const names = Array.from({ length: 201 }, (_, index) => ({ dir_key: String(index) }));
    const webapp = (async (_: unknown, { start }: { start: number }) => ({
      DirItem_items: names.slice(start, start + count!),
      finish_flag,
    })) as unknown as Webapp;
    const found: object[] = [];
    for await (const page of listCloudDir(webapp, { dirKey: 'd', name: '' }))
      found.push(...page.DirItem_items!);
    expect(found).toEqual(names);
  },
);

test('a number may say that the service has a content already', async () => {
  const webapp = (async () => ({ file_exist: 1 })) as unknown as Webapp;
  const sha = { fileSha: '', shaList: [], fileSize: 1 } as never;
  const dir = { dirKey: 'd', pdirKey: '', ppdirKey: '', name: '' };
  expect(await applyUpload(webapp, 'none', { dir, name: 'a', sha })).toBe('instant');
});
