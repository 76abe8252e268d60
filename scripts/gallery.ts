// Builds the page that shows the kit, and writes pictures of all it has to `gallery/`.
import { mkdirSync, rmSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import react from '@vitejs/plugin-react';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { findChromium } from '../shell/chromium/browser';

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
const sizes = [
  { width: 1280, height: 800 },
  { width: 840, height: 560 },
];

/** Puts the page below the client's own, so that it has the host's bridge when the client shows it. */
export async function buildGallery(folder = 'kit'): Promise<string> {
  const outDir = path.join(root, 'dist/renderer/gallery', folder);
  await build({
    configFile: false,
    logLevel: 'warn',
    root: path.join(root, 'renderer'),
    base: './',
    publicDir: false,
    plugins: [react()],
    build: {
      outDir,
      emptyOutDir: true,
      chunkSizeWarningLimit: 4096,
      rolldownOptions: { input: path.join(root, 'renderer/gallery.html') },
    },
  });
  return pathToFileURL(path.join(outDir, 'gallery.html')).href;
}

export function startBrowser(): Promise<Browser> {
  const executablePath = findChromium();
  if (!executablePath) throw new Error('Chromium is missing. Install it, or name it in VD_CHROMIUM.');
  return chromium.launch({ executablePath, args: ['--allow-file-access-from-files'] });
}

async function takePictures(browser: Browser, address: string): Promise<void> {
  const variants = Object.entries(languages).flatMap(([short, language]) =>
    themes.flatMap(theme => sizes.map(size => ({ short, language, theme, size }))),
  );
  await Promise.all(
    variants.map(async ({ short, language, theme, size }) => {
      const page = await browser.newPage({ viewport: size, reducedMotion: 'reduce' });
      await page.addInitScript(`globalThis.vdInitialLanguage = '${language}'`);
      const open = async (section: string) => {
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
