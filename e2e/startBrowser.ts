import { type Browser, chromium } from 'playwright-core';
import { findChromium } from '../shell/chromium/browser';

export function startBrowser(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error('Chromium is missing. Install it, or name it in VD_CHROMIUM.');
  return chromium.launch({ executablePath, args: ['--allow-file-access-from-files'] });
}
