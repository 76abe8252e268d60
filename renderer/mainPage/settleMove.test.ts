import { expect, test, vi } from 'vitest';
import { type DiskService, diskServiceToken } from '../drive/services/DiskService';
import { ServiceContainer } from '../foundation/container/ServiceContainer';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appState';
import { KitMessage } from '../kit';
import { type TransferService, transferServiceToken } from '../transfer/service/TransferService';
import type { NativeEditing } from './NativeEditing';
import { settleMove } from './settleMove';

test('a move into the safe box says that it waits, also for a save that the disk refuses', async () => {
  const info = vi.spyOn(KitMessage, 'info').mockImplementation(() => {});
  const container = new ServiceContainer();
  container.register(diskServiceToken, () => ({}) as DiskService);
  container.register(transferServiceToken, () => ({ underWay: [] as unknown }) as TransferService);
  let finish = () => {};
  const settle = () =>
    new Promise<void>(resolve => {
      finish = resolve;
    });
  const moving = settleMove([{ key: 'f', name: '文.txt', isDir: false, parentKey: 'p' }], {
    container,
    platform: {} as PlatformAdapter,
    store: { getState: () => ({ transfer: { uploads: [] } }) } as unknown as AppStore,
    editing: { settle, sending: [] as unknown } as NativeEditing,
  });
  await expect.poll(() => info.mock.calls).toEqual([['正在上传的内容完成后，将移入保险箱']]);
  finish();
  expect(await moving).toEqual(['f']);
});
