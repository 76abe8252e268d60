import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../../shell/chromium/browser';

// Browsers disagree with every imitation about how broken HTML is read, so the notes go through a real one.
let browser: Browser;
let page: Page;

beforeAll(async () => {
  const entry = fileURLToPath(new URL('renderMarkdown.ts', import.meta.url));
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'silent',
    build: { write: false, lib: { entry, formats: ['iife'], name: 'html' } },
  })) as Rolldown.RolldownOutput[];
  browser = await chromium.launch({ executablePath: findChromium()! });
  page = await browser.newPage();
  await page.addScriptTag({ content: bundle!.output[0].code });
});

afterAll(() => browser?.close());

const safeLink = 'rel="noopener noreferrer"';

test.each([
  ['[a](https://a.example)', `<p><a href="https://a.example" target="_blank" ${safeLink}>a</a></p>`],
  ['[a](javascript:alert(1))', '<p><a>a</a></p>'],
  ['[a](../secret.html)', '<p><a>a</a></p>'],
  ['<a href="">a</a>', '<p><a href="">a</a></p>'],
  ['<img src="file:///etc/passwd" onerror="alert(1)">', '<img>'],
  ['<img src="data:image/png;base64,AA">', '<img src="data:image/png;base64,AA">'],
  ['<img src="data:image/svg+xml,<svg/>">', '<img>'],
  ['<img srcset="file:///a 2x" class="lu-message">', '<img>'],
  ['<p class="ql-align-center lu-dialog hljs">a</p>', '<p class="ql-align-center hljs">a</p>'],
  ['<style>* { display: none }</style><b>a</b>', '<b>a</b>'],
  ['```js\n1\n```', '<pre><code class="language-js">1\n</code></pre>'],
])('the note %s shows as %s', async (note, html) => {
  const shown = await page.evaluate(`html.renderMarkdown(${JSON.stringify(note)}).trim()`);
  expect(shown).toBe(html);
});
