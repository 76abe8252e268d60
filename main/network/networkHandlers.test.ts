import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { channels } from '../../bridge/channels';
import { Signal } from '../../shell/signal';
import type { Shell, ShellPage } from '../../shell/types';
import { BridgeRegistry } from '../bridge/registry';
import type { CollectorPost } from './CollectorPost';
import { registerNetworkHandlers } from './networkHandlers';
import type { PictureCaching } from './PictureCaching';
import type { WebRequestProxy } from './WebRequestProxy';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('each page hears once when the service goes out of reach and when it is back', async () => {
  const pages = [vi.fn(), vi.fn()].map(push => ({ push, destroyed: false }) as unknown as ShellPage);
  const resumed = new Signal();
  const shell = { app: { pages: () => pages }, system: { resumed } } as unknown as Shell;
  const registry = new BridgeRegistry();
  let online = true;
  registerNetworkHandlers({
    shell,
    registry,
    webRequests: {} as WebRequestProxy,
    collectorPost: {} as CollectorPost,
    pictureCaching: {} as PictureCaching,
    isOnline: () => online,
  });
  const heard = () =>
    pages.map(page => vi.mocked(page.push).mock.calls.map(([, event]) => Object(event).state.status));

  vi.advanceTimersByTime(20_000);
  online = false;
  expect(await registry.request(pages[0]!, channels.network.getNetworkState, [])).toMatchObject({
    status: 'offline',
  });
  vi.advanceTimersByTime(20_000);
  expect(heard()).toEqual([['offline'], ['offline']]);
  online = true;
  resumed.emit();
  vi.advanceTimersByTime(1000);
  expect(heard()).toEqual(Array(2).fill(['offline', 'online']));
});
