import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { Client } from '../../e2e/client';
import type { Machine } from '../../e2e/machine';
import { findChromium } from '../../shell/chromium/browser';

/** A tool that connects earlier would slow the browser down. */
const undisturbedMs = 3000;

/** How long the browser alone takes from its first moment until it has painted one word. */
export async function bareStart(machine: Machine): Promise<number> {
  const folder = path.join(machine.folder, 'bare');
  const profile = path.join(folder, 'browser');
  mkdirSync(profile, { recursive: true });
  rmSync(path.join(profile, 'DevToolsActivePort'), { force: true });
  const word = path.join(folder, 'word.html');
  writeFileSync(word, 'word');
  const began = Date.now();
  const browser = machine.run(findChromium()!, [
    `--app=file://${word}`,
    `--user-data-dir=${profile}`,
    '--remote-debugging-port=0',
    '--no-first-run',
    '--password-store=basic',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]);
  await sleep(undisturbedMs);
  const client = await Client.connect(browser, folder);
  const page = await client.frame('word.html');
  const painted = await page.waitForFunction(() => {
    const [paint] = performance.getEntriesByType('paint');
    return paint && performance.timeOrigin + paint.startTime;
  });
  const took = (await painted.jsonValue())! - began;
  const session = await client.browser.newBrowserCDPSession();
  await session.send('Browser.close').catch(() => {}); // it is gone before it answers
  await browser.ended;
  return took;
}
