import { fileURLToPath } from 'node:url';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TestBrowser } from '../../../e2e/testBrowser';
import type { Session } from '../../../shell/chromium/protocol';

// Browsers disagree with every imitation about how broken HTML is read, so the notes go through a real one.
let browser: TestBrowser;
let page: Session;

beforeAll(async () => {
  const entry = fileURLToPath(new URL('renderMarkdown.ts', import.meta.url));
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'silent',
    build: { write: false, lib: { entry, formats: ['iife'], name: 'html' } },
  })) as Rolldown.RolldownOutput[];
  browser = new TestBrowser();
  page = await browser.openPage('about:blank');
  await page.send('Runtime.evaluate', { expression: bundle!.output[0].code });
});

afterAll(() => browser.close());

async function shown(markdown: string): Promise<string> {
  const { result } = await page.send<{ result: { value: string } }>('Runtime.evaluate', {
    expression: `html.renderMarkdown(${JSON.stringify(markdown)})`,
  });
  return result.value.trim();
}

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
  expect(await shown(note)).toBe(html);
});
