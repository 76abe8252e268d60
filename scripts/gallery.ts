// Builds the page that shows the kit, and writes pictures of all it has to `gallery/`.
import { mkdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import { buildGallery } from '../e2e/buildGallery';
import { startBrowser } from '../e2e/startBrowser';

/**
 * Run directly, the script empties `gallery/`, builds the page, starts a browser and photographs
 * the page in eight variants side by side: two languages, two themes, two window sizes. Each
 * variant has a browser page of its own, which goes through the sections and then the overlays,
 * one picture after the other. The browser is closed even when a picture fails.
 */
const root = fileURLToPath(new URL('..', import.meta.url));
const pictures = path.join(root, 'gallery');

const sections = [
  'foundations',
  'icons',
  'controls',
  'fields',
  'states',
  'list',
  'settings',
  'notes',
  'wizard',
  'host',
];
const screens = ['list', 'settings', 'notes', 'wizard', 'host'];
const languages = { zh: 'zh-CN', en: 'en-US' };
const themes = ['light', 'dark'];
/**
 * Of the size only the width goes into a picture's name, as in `icons-dark-zh-840.png`, so no two
 * sizes may share a width.
 */
const sizes = [
  { width: 1280, height: 800 },
  { width: 840, height: 560 },
];

async function takePictures(browser: Browser, address: string): Promise<void> {
  const variants = Object.entries(languages).flatMap(([short, language]) =>
    themes.flatMap(theme => sizes.map(size => ({ short, language, theme, size }))),
  );
  await Promise.all(
    variants.map(async ({ short, language, theme, size }) => {
      const page = await browser.newPage({ viewport: size, reducedMotion: 'reduce' });
      await page.addInitScript(`globalThis.vdInitialLanguage = '${language}'`);
      const open = async (section: string) => {
        // A new address that differs only after the `#` doesn't load the page again. The blank
        // page in between makes it start afresh, with nothing left open.
        await page.goto('about:blank');
        await page.goto(`${address}#${section}&${theme}`);
      };
      const save = (name: string, fullPage = false) =>
        page.screenshot({
          path: path.join(pictures, `${name}-${theme}-${short}-${size.width}.png`),
          fullPage,
        });

      for (const section of sections) {
        const isScreen = screens.includes(section);
        await open(isScreen ? section : `${section}&whole`);
        if (!isScreen) await page.keyboard.press('Tab');
        await save(section, !isScreen);
      }
      await open('overlays');
      await save('overlays');
      // Ids are collected, not elements: the page is loaded anew for each, and elements of the
      // earlier load would be stale.
      for (const opener of await page.$$eval('main button[id]', buttons =>
        buttons.map(button => button.id),
      )) {
        await open('overlays');
        await page.click(`#${opener}`);
        await openInner(page);
        await save(`overlay-${opener}`);
      }
      await page.close();
    }),
  );
}

/** Opens the list in a dialog, or the submenu of a menu. */
async function openInner(page: Page): Promise<void> {
  const list = page.locator('.lu-dialog .lu-select');
  const submenu = page.locator('.lu-menu [aria-haspopup="menu"]');
  // `count` answers at once instead of waiting, so an overlay with neither a list nor a submenu
  // passes without a timeout.
  if (await list.count()) await list.click();
  if (await submenu.count()) await submenu.hover();
  await page.waitForTimeout(300);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  rmSync(pictures, { recursive: true, force: true });
  mkdirSync(pictures);
  const address = await buildGallery();
  const browser = await startBrowser();
  try {
    await takePictures(browser, address);
  } finally {
    await browser.close();
  }
  console.log(`The pictures are in ${path.relative(process.cwd(), pictures)}/`);
}
