import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { moduleInBrowser } from '../../e2e/moduleInBrowser';

let page: Page;
let close: () => Promise<void>;
beforeAll(async () => {
  ({ page, close } = await moduleInBrowser('title', new URL('deriveNoteTitle.ts', import.meta.url)));
});
afterAll(() => close?.());

const thirty = '一二三四五六七八九十'.repeat(3);
const family = '👨‍👩‍👧';

test.each([
  ['markdown', '## 会议 纪要 \r\n第二行', '会议 纪要'],
  ['markdown', '#没有空格', '没有空格'],
  ['markdown', '###  \n正文', ''],
  ['markdown', '\n正文', ''],
  ['markdown', `${thirty}多余`, thirty],
  ['markdown', `${thirty.slice(1)}😀`, thirty.slice(1)],
  ['markdown', `${thirty.slice(4)}${family}了`, thirty.slice(4)],
  ['richtext', '<p class="ql-align-center">R&amp;D&nbsp;<b>Ber</b>icht&nbsp;</p><p>二</p>', 'R&D Bericht'],
  ['richtext', '<P>&ldquo;a&#x3c;b&rdquo; &copy;</P>', '“a<b” ©'],
  ['richtext', '<p><img src="data:image/png;base64,AA"></p><p>二</p>', ''],
  ['richtext', '<ul><li>一</li></ul><p>二</p>', '二'],
  ['richtext', '<div>没有段落</div>', ''],
  ['richtext', '', ''],
])('the %s note %j is called %j', async (editorType, note, title) => {
  const call = `title.deriveNoteTitle(${JSON.stringify(note)}, ${JSON.stringify(editorType)})`;
  expect(await page.evaluate(call)).toBe(title);
});
