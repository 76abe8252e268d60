import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { Program } from '../../e2e/program';
import { Browser, findChromium } from './browser';

test('a window that is asked for while the browser stands still opens once', async ({ onTestFinished }) => {
  const display = new Program('Xvfb', ['-displayfd', '1', '-nolisten', 'tcp'], process.env);
  const [, number] = await display.prints(/^(\d+)$/m);
  vi.stubEnv('DISPLAY', `:${number}`);
  const profile = mkdtempSync(path.join(tmpdir(), 'harbel-browser-'));
  const browser = await Browser.start(findChromium()!, {
    profile,
    crashFolder: profile,
    headless: false,
    switches: new Map(),
  });
  onTestFinished(async () => {
    await browser.stop();
    await display.kill();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  });
  const url = 'data:text/html,window';
  const count = async () => {
    const { targetInfos } = await browser.protocol.browser.send<{ targetInfos: { url: string }[] }>(
      'Target.getTargets',
    );
    return targetInfos.filter(target => target.url === url).length;
  };
  process.kill(browser.processId, 'SIGSTOP');
  browser.openAppWindow(url);
  await wait(1200);
  process.kill(browser.processId, 'SIGCONT');
  await expect.poll(count).toBeGreaterThan(0);
  await wait(300);
  expect(await count()).toBe(1);
});
