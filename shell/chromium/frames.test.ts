import { expect, test } from 'vitest';
import { TestBrowser } from '../../e2e/testBrowser';
import { evaluate } from './evaluate';
import { Frames } from './frames';
import { FetchDispatcher } from './network/fetch';
import type { Target } from './target';

test('a document that was there first gets the script, and its load is told', async ({ onTestFinished }) => {
  const browser = await TestBrowser.start();
  onTestFinished(() => browser.close());
  const address = 'data:text/html,early';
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
  const { session, loaded } = await opened;
  await loaded;
  expect(await evaluate(session, 'isPrepared')).toBe(true);
});
