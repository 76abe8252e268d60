import path from 'node:path';
import { expect, test } from 'vitest';
import { TestBrowser } from '../../e2e/testBrowser';
import { Extension } from './extension';

test.for(['network.mojom.NetworkService', 'renderer'])(
  'when the process "%s" dies, calls end and later ones are answered again',
  async (type, { onTestFinished }) => {
    const browser = await TestBrowser.start();
    onTestFinished(() => browser.close());
    const extension = new Extension(path.join(import.meta.dirname, '../extension'));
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
