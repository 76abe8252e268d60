import { beforeEach, expect, test, vi } from 'vitest';
import { albumServiceToken } from '../album/library/AlbumService';
import { diskServiceToken } from '../drive/services/DiskService';
import { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { ServiceContainer } from '../foundation/container/ServiceContainer';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { DriveItem } from '../safebox/api/SafeBoxApi';
import { rememberAwaited } from '../safebox/awaitedMoves';
import { searchServiceToken } from '../search/SearchService';
import { LockedAway } from './LockedAway';

const folder: DriveItem = { key: 'folder', name: '日记', isDir: true, parentKey: 'main' };
const uid = '1';

/** The folders from which documents are open here. */
let opened: string[];
const stored = new Map<string, string>();
const findUnreachable = vi.fn(async (items: DriveItem[]) => items);
const forget = vi.fn();
let storage: UserScopedStorage;
let locked: LockedAway;

beforeEach(() => {
  vi.clearAllMocks();
  stored.clear();
  opened = [];
  const container = new ServiceContainer();
  const register = (token: unknown, service: object) => container.register(token as never, () => service);
  register(diskServiceToken, { findUnreachable, dropItems() {} });
  register(albumServiceToken, { removePhotosLocal() {}, forgetKept() {} });
  register(searchServiceToken, { forgetNames() {} });
  storage = new UserScopedStorage({
    getString: (key: string) => stored.get(key),
    setString: (key: string, text: string) => void stored.set(key, text),
  } as PlatformAdapter['storage']);
  storage.setUid(uid);
  locked = new LockedAway({
    container,
    platform: {
      ipc: { send() {} },
      nativeOpen: { listCopyFolders: async () => opened },
    } as unknown as PlatformAdapter,
    userScopedStorage: storage,
    network: { onStatusChange: () => () => {} },
    editing: { forget },
    onForgotten() {},
  });
});

test('copies from other folders stay, though these lie in the bin where nobody finds them', async () => {
  opened = ['deep', 'below a deleted folder'];
  locked.remember([folder], ['folder', 'deep']);
  await locked.settle(['folder', 'deep']);
  await locked.begin(uid);
  expect(forget.mock.calls).toEqual([[['deep', 'folder']]]);
});

test('nobody asks for what has moved in and left nothing here', async () => {
  locked.remember([folder], ['folder']);
  await locked.settle(['folder']);
  await locked.begin(uid);
  expect(findUnreachable).not.toHaveBeenCalled();
});

test('an online document is never taken for one that has moved in: it has no copies, and no download', async () => {
  locked.remember([{ ...folder, isDir: false, fileType: 'valdren_doc' }], ['folder']);
  await locked.begin(uid);
  expect(findUnreachable).not.toHaveBeenCalled();
});

test('a damaged memory of moves keeps nothing from moving in', async () => {
  for (const name of ['doubtful-moves', 'awaited-moves']) stored.set(`u/${uid}/safebox/${name}`, '[{');
  const keys = await rememberAwaited(storage, [folder], Promise.resolve(['folder']));
  expect(() => locked.remember([folder], keys)).not.toThrow();
});

test('what an older version has left in doubt is looked at', async () => {
  stored.set(`u/${uid}/safebox/doubtful-moves`, JSON.stringify([{ ...folder, name: '' }]));
  await locked.begin(uid);
  expect(forget).toHaveBeenCalledWith(['folder']);
});
