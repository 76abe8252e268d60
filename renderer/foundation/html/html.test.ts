import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { moduleInBrowser } from '../../../e2e/moduleInBrowser';

let page: Page;
let close: () => Promise<void>;
beforeAll(async () => {
  ({ page, close } = await moduleInBrowser('html', new URL('renderMarkdown.ts', import.meta.url)));
});
afterAll(() => close?.());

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
