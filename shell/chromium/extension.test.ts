import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { patience } from '../../e2e/patience';
import { TestBrowser } from '../../e2e/testBrowser';
import { Extension } from './extension';

const source = path.join(import.meta.dirname, '../extension');

test.for(['network.mojom.NetworkService', 'renderer'])(
  'when the process "%s" dies, calls end and later ones are answered again',
  async (type, { onTestFinished }) => {
    const browser = await TestBrowser.start();
    onTestFinished(() => browser.close());
    const extension = new Extension(source);
    await extension.start(browser.protocol);
    const { processInfo } = await browser.protocol.browser.send<{
      processInfo: { type: string; id: number }[];
    }>('SystemInfo.getProcessInfo');

    const unanswered = extension.evaluate('new Promise(() => {})');
    process.kill(processInfo.find(process => process.type === type)!.id, 'SIGKILL');
    await expect(unanswered).rejects.toThrow('gone');
    expect(await extension.call('cookiesFor', 'http://site.localhost')).toEqual([]);
  },
);

test('a worker that a debugging tool holds when it starts comes all the same', async ({ onTestFinished }) => {
  const browser = await TestBrowser.start();
  onTestFinished(() => browser.close());
  await browser.protocol.browser.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
  });
  const extension = new Extension(source);
  await extension.start(browser.protocol);
  expect(await extension.call('cookiesFor', 'http://site.localhost')).toEqual([]);
});

test.for([
  ['did not start', ''],
  ['is slow', 'for (const end = Date.now() + 4000; Date.now() < end; );'],
] as const)('one that %s is started anew, and nothing of it stays', async ([, start], { onTestFinished }) => {
  const browser = await TestBrowser.start();
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-extension-'));
  onTestFinished(async () => {
    await browser.close();
    rmSync(folder, { recursive: true });
  });
  cpSync(source, folder, { recursive: true });
  const script = readFileSync(path.join(source, 'worker.js'), 'utf8');
  writeFileSync(path.join(folder, 'worker.js'), start && start + script);
  const extension = new Extension(folder, 3000);
  const started = extension.start(browser.protocol);
  await vi.waitFor(async () => {
    const { targetInfos } = await browser.protocol.browser.send<{ targetInfos: { url: string }[] }>(
      'Target.getTargets',
    );
    expect(targetInfos.some(({ url }) => url.endsWith('/worker.js'))).toBe(true);
  }, patience);
  cpSync(source, folder, { recursive: true });
  await started;
  // The browser refuses what an old worker asks, as soon as the new one has started.
  await wait(1000);
  expect(await extension.call('cookiesFor', 'http://site.localhost')).toEqual([]);
});
