import { afterEach, expect, test, vi } from 'vitest';
import { makeConfig } from '../common/config';
import { channels, deepLinkChannel } from './channels';
import type { PageTransport } from './page/transport';
import './page/globals';

/** Loads the script into a page of this origin, over a host that answers the synchronous reads so. */
async function loadPage({ origin = 'file://', answers = {} as Record<string, () => unknown> } = {}) {
  const calls: [kind: string, channel: string, args: unknown[]][] = [];
  const listeners = new Set<[channel: string, listener: (...args: unknown[]) => void]>();
  const transport: PageTransport = {
    request: async (channel, args) => void calls.push(['request', channel, args]),
    send: (channel, args) => void calls.push(['send', channel, args]),
    sync(channel, args) {
      if (answers[channel]) return answers[channel]();
      calls.push(['sync', channel, args]);
    },
    onPush(channel, listener) {
      const entry: [string, typeof listener] = [channel, listener];
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    pathForFile: file => `/home/user/${file.name}`,
  };
  const document = new EventTarget();
  const window = new EventTarget();
  const names = { vdBridge: undefined, vdGetPathForFile: undefined, vdInitialLanguage: undefined };
  const place = { document, window, location: { origin, pathname: '/index.html' } };
  const page = { ...names, vdBuild: makeConfig(1), transport, ...place };
  for (const [name, value] of Object.entries(page)) vi.stubGlobal(name, value);
  vi.resetModules();
  await import('./pageScript');
  return {
    calls,
    document,
    window,
    push(channel: string, ...args: unknown[]) {
      for (const [name, listener] of listeners) if (name === channel) listener(...args);
    },
  };
}

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('operations are named by their key paths', () => {
  expect(channels.cache.disk.getItemsHead).toBe('cache.disk.getItemsHead');
  expect(channels.transfer.progressBatch).toBe(`${channels.transfer.progress}Batch`);
});

test('only pages of the application get the bridge', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await loadPage({ origin: 'http://127.0.0.1:5173' });
  expect(globalThis.vdBridge).toBeUndefined();
  expect(warn.mock.calls.flat()).toContain('http://127.0.0.1:5173');
});

const fail = () => {
  throw new Error('no host');
};
for (const { when, answer, expected } of [
  { when: 'given', answer: () => 'en-US', expected: 'en-US' },
  { when: 'empty', answer: () => '', expected: 'zh-CN' },
  { when: 'not there', answer: fail, expected: 'zh-CN' },
])
  test(`the language when ${when}`, async () => {
    await loadPage({ answers: { [channels.settings.getLanguageSync]: answer } });
    expect(vdInitialLanguage).toBe(expected);
  });

test('a channel outside the table is refused at the call', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { calls } = await loadPage();
  calls.length = 0;
  const { invoke, invokeSync, on, send } = vdBridge.ipc;
  for (const call of [invoke, invokeSync, on, send] as ((channel: string) => unknown)[])
    for (const channel of ['nope', deepLinkChannel])
      expect(() => call(channel)).toThrow(`Forbidden IPC channel: ${channel}`);
  expect(calls).toEqual([]);
});

test('methods pass on the arguments of their operation and no others', async () => {
  const { calls } = await loadPage();
  calls.length = 0;
  const more = (method: unknown, ...args: unknown[]) => (method as (...args: unknown[]) => unknown)(...args);
  more(vdBridge.ipc.invoke, channels.fs.readDir, 'a', 'b');
  more(vdBridge.ipc.invokeSync, channels.cache.disk.upsertItems, 'a', 'b');
  more(vdBridge.window.minimize, 'click');
  more(vdBridge.fs.writeEmptyFile, 'a', true, 'b', 'c');
  more(vdBridge.window.startDragging, 1, 2, 3);
  more(vdBridge.nativeOpen.cleanupBackup, 'a', 'b', 'c', 'd');
  expect(calls).toEqual([
    ['request', 'fs.readDir', ['a']],
    ['sync', 'cache.disk.upsertItems', ['a', 'b']],
    ['request', 'window.minimize', []],
    ['request', 'fs.writeEmptyFile', ['a', true, 'b']],
    ['send', 'window.startDragging', [1, 2]],
    ['request', 'nativeOpen.cleanupBackup', ['a', 'b']],
  ]);
});

test('a wrong payload does not compile', async () => {
  await loadPage();
  // @ts-expect-error a tab id is a text
  vdBridge.ipc.send(channels.tab.close, 7);
  // @ts-expect-error a push can't be sent
  vdBridge.ipc.send(channels.settings.navigate, 'about');
  // @ts-expect-error the generic request carries one argument, and this one needs two
  vdBridge.ipc.invoke(channels.network.download, 'a', 'b');
  const answer: Promise<{ success: true }> = vdBridge.ipc.invoke(channels.tab.create, {
    tabId: 'a',
    title: 'A',
    url: 'file:///a',
  });
  await answer;
});

test('listeners hear what they asked for, each on its own', async () => {
  const { push } = await loadPage();
  const heard: unknown[] = [];
  const hear = (...args: unknown[]) => heard.push(args);
  const stop = vdBridge.tab.onTabAdded(hear);
  vdBridge.tab.onTabAdded(hear);
  vdBridge.window.on('maximize', hear);
  vdBridge.clipboard.onPasteReceived(hear);
  vdBridge.onDeepLink(hear);

  const tab = { tabId: 'a', title: 'A', url: 'file:///a' };
  stop();
  stop();
  push(channels.tab.eventBroadcast, { type: 'added', ...tab });
  push(channels.tab.eventBroadcast, { type: 'removed', tabId: 'a' });
  push(channels.window.eventBroadcast, 'unmaximize');
  push(channels.window.eventBroadcast, 'maximize');
  push(channels.clipboard.onPasteReceived, 'context', '/folder');
  push(deepLinkChannel, 'link');
  expect(heard).toEqual([[tab], [], ['context', '/folder'], ['link']]);
});

test('a link that comes before the page listens waits for all who listen then', async () => {
  const { push } = await loadPage();
  push(deepLinkChannel, 'link');
  const heard: unknown[] = [];
  for (const name of ['download', 'playback']) vdBridge.onDeepLink(link => heard.push([name, link]));
  await vi.waitFor(() => expect(heard).toHaveLength(2));
  vdBridge.onDeepLink(() => heard.push('again'));
  await new Promise(resolve => setTimeout(resolve));
  expect(heard).toEqual([
    ['download', 'link'],
    ['playback', 'link'],
  ]);
});

test('files are dragged in, out and dropped', async () => {
  const { document } = await loadPage();
  const heard: unknown[] = [];
  const stop = vdBridge.dragdrop.onDragDropEvent(event => heard.push(event));
  const drag = (type: string, about: object) => {
    const event = Object.assign(new Event(type, { cancelable: true }), about);
    document.dispatchEvent(event);
    return event.defaultPrevented;
  };
  const file = new File(['hello'], 'a.txt', { type: 'text/plain' });

  expect(drag('dragenter', { dataTransfer: null })).toBe(true);
  expect(drag('dragover', { clientX: 3, clientY: 4 })).toBe(true);
  expect(drag('dragleave', { relatedTarget: document })).toBe(false);
  expect(drag('dragleave', { relatedTarget: null })).toBe(false);
  expect(drag('drop', { dataTransfer: { files: [file] } })).toBe(true);
  stop();
  drag('drop', { dataTransfer: { files: [file] } });
  expect(heard).toEqual([
    { type: 'dragEnter', files: [] },
    { type: 'dragOver', x: 3, y: 4 },
    { type: 'dragLeave' },
    { type: 'drop', files: [{ path: '/home/user/a.txt', name: 'a.txt', size: 5, mimeType: 'text/plain' }] },
  ]);
});

test.each([
  { carried: 'files', taken: false, refused: true },
  { carried: 'files that the page takes', taken: true, refused: false },
  { carried: 'text', taken: false, refused: false },
])('a drag of $carried is refused: $refused', async ({ carried, taken, refused }) => {
  const { window } = await loadPage();
  const dataTransfer = { types: [carried === 'text' ? 'text/plain' : 'Files'], dropEffect: 'copy' };
  const drag = Object.assign(new Event('dragover', { cancelable: true }), { dataTransfer });
  if (taken) drag.preventDefault();
  window.dispatchEvent(drag);
  expect(dataTransfer.dropEffect).toBe(refused ? 'none' : 'copy');
  expect(drag.defaultPrevented).toBe(taken || refused);
});
