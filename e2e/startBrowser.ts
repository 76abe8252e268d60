import { type Browser, chromium } from 'playwright-core';
import { findChromium } from '../shell/chromium/browser';
import { patience } from './patience';

export async function startBrowser(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error('Chromium is missing. Install it, or name it in VD_CHROMIUM.');
  const browser = await chromium.launch({ executablePath, args: ['--allow-file-access-from-files'] });
  browser.on('context', context => context.setDefaultTimeout(patience));
  return browser;
}
