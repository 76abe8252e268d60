import { expect, test } from 'vitest';
import { TestBrowser } from '../../e2e/testBrowser';
import { evaluate } from './evaluate';
import { Frames } from './frames';
import { FetchDispatcher } from './network/fetch';
import type { FramePage } from './page';
import type { Target } from './target';
import { BrowserWindow } from './window';

async function openWindow(onTestFinished: (end: () => Promise<void>) => void, address: string) {
  const browser = await TestBrowser.start();
  onTestFinished(() => browser.close());
  await browser.openPage(address, async () => {});
  const frames = new Frames({
    protocol: browser.protocol,
    fetch: new FetchDispatcher(console),
    script: 'globalThis.isPrepared = true',
    binding: 'tell',
    ownFolders: [],
    usesLightTheme: false,
    log: console,
  });
  const opened = new Promise<Target>(resolve =>
    frames.windowOpened.on(target => target.url === address && resolve(target)),
  );
  await frames.start();
  return { frames, target: await opened };
}

test('a document that was there first gets the script, and its load is told', async ({ onTestFinished }) => {
  const { target } = await openWindow(onTestFinished, 'data:text/html,early');
  await target.loaded;
  expect(await evaluate(target.session, 'isPrepared')).toBe(true);
});

test('the pages in a closed window are let go with it', async ({ onTestFinished }) => {
  const { frames, target } = await openWindow(onTestFinished, 'data:text/html,window');
  const attached = new Promise<string>(resolve =>
    target.session.on<{ frameId: string }>('Page.frameAttached', ({ frameId }) => resolve(frameId)),
  );
  await evaluate(target.session, "void document.body.append(document.createElement('iframe'))");
  const view = await attached;
  frames.assign(view, { attach() {}, enter() {} } as unknown as FramePage);
  const closed = new Promise<void>(resolve => target.session.detached.on(() => resolve()));
  await target.browser.send('Target.closeTarget', { targetId: target.id });
  await closed;
  expect(frames.pageOf(view)).toBeUndefined();
});

test('a window that can’t be made as it shall be seen doesn’t stay', async ({ onTestFinished }) => {
  const { frames, target } = await openWindow(onTestFinished, 'data:text/html,window');
  const closed = new Promise<void>(resolve => target.session.detached.on(() => resolve()));
  const open = async () => ({ target, native: Promise.reject(new Error('No display')) });
  const engine = { opener: { promise: { open } }, frames: { promise: frames } };
  const size = { width: 800, height: 600, title: 'Test', background: '#ffffff' };
  new BrowserWindow({ ...size, content: 'frame' }, { engine, log: { error() {} } } as never);
  await closed;
});
