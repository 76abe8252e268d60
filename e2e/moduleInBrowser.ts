import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { startBrowser } from './startBrowser';

/**
 * A real browser's page that has what a module of the pages exports, as one object of this name. Browsers disagree with
 * every imitation about how broken HTML is read.
 */
export async function moduleInBrowser(
  name: string,
  file: URL,
  address = 'about:blank',
): Promise<{ page: Page; script: string; close: () => Promise<void> }> {
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'silent',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry: fileURLToPath(file), formats: ['iife'], name } },
  })) as Rolldown.RolldownOutput[];
  const script = bundle!.output[0].code;
  const browser = await startBrowser();
  const page = await browser.newPage();
  await page.goto(address);
  await page.addScriptTag({ content: script });
  return { page, script, close: () => browser.close() };
}
