import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Signal } from '../../shell/signal';
import type { ShellApp, ShellPage } from '../../shell/types';
import { BridgeRegistry } from '../bridge/registry';
import { DeepLinks, parseDeepLink } from './DeepLinks';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function deepLinks(...args: string[]) {
  const app = { registerUrlScheme: async () => {}, addressOpened: new Signal(), secondLaunch: new Signal() };
  const links = new DeepLinks({ app: app as unknown as ShellApp, registry: new BridgeRegistry(), args });
  const pushed: unknown[] = [];
  const push = (channel: string, event: unknown) => pushed.push([channel, event]);
  links.registerDeepLinks();
  return { links, pushed, page: { destroyed: false, push } as unknown as ShellPage };
}

test('repeated download links are dropped', () => {
  const { links } = deepLinks();
  const seen = ([ms, query]: [number, string]) => {
    vi.advanceTimersByTime(ms);
    return !links.isRepeatedDownloadLink(`harbel://download${query}`);
  };
  const steps: [ms: number, query: string, accepted: boolean][] = [
    [0, '?share_key=a', true],
    [1500, '?share_key=b', false],
    [1500, '?share_key=b', true],
    [2500, '', true],
    [2500, '?share_key=a', false],
    [3000, '?share_key=a', true],
  ];
  expect(steps.map(([ms, query]) => seen([ms, query]))).toEqual(steps.map(([, , accepted]) => accepted));
});

test('links wait for the main page, and only the newest arrives, once', () => {
  const { links, pushed, page } = deepLinks('--headless', 'harbel://playVideo?file_id=1');
  links.handleDeepLink('harbel://action//recentfeeds');
  links.handleDeepLink('harbel://playVideo?file_id=2');
  expect(pushed).toEqual([]);
  links.setMainTabSource(() => page);
  links.flushPendingDeepLinks();
  expect(pushed).toEqual([
    ['tab.navigate', '/'],
    ['deepLink', { url: 'harbel://playVideo?file_id=2', action: 'playVideo', params: { file_id: '2' } }],
  ]);
});

test.each([
  ['harbel://playVideo?file_id=a&file_id=b', 'playVideo', { file_id: 'b' }],
  ['harbel://PlayVideo', 'unknown', {}],
  ['no link', 'unknown', {}],
])('%s is read as %s', (url, action, params) => expect(parseDeepLink(url)).toEqual({ url, action, params }));
