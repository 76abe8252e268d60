import { fileURLToPath } from 'node:url';
import { isDeepStrictEqual } from 'node:util';
import type { Browser, Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startBrowser } from '../../../e2e/startBrowser';
import type { MarkdownText } from './markdown/MarkdownText';
import type { RichText } from './richText/RichText';

declare const editors: { RichText: typeof RichText; MarkdownText: typeof MarkdownText };

let browser: Browser;
let page: Page;

beforeAll(async () => {
  const sources = ['richText/RichText.ts', 'markdown/MarkdownText.ts'].map(name =>
    fileURLToPath(new URL(name, import.meta.url)),
  );
  const entry = 'virtual:editors';
  const [bundle] = (await build({
    configFile: false,
    logLevel: 'silent',
    define: { 'process.env.NODE_ENV': '"production"' },
    plugins: [
      {
        name: 'editors',
        resolveId: name => (name.endsWith(entry) ? entry : undefined),
        load: name =>
          name === entry ? sources.map(source => `export * from '${source}';`).join('') : undefined,
      },
    ],
    build: { write: false, lib: { entry, formats: ['iife'], name: 'editors' } },
  })) as Rolldown.RolldownOutput[];
  browser = await startBrowser();
  page = await browser.newPage();
  await page.addScriptTag({ content: bundle!.output[0].code });
});
afterAll(() => browser?.close());

type Editor = RichText | MarkdownText;
declare global {
  var editor: Editor | undefined;
  var told: string[];
  /** What the page does when somebody begins to write. */
  var look: () => Promise<void>;
}

/** Puts a note alone into the page. What its page would hear is kept in `told`. */
const openRichText = (note: string) =>
  page.evaluate(text => {
    globalThis.editor?.close();
    const heard: string[] = [];
    const onChange = (change: string) => heard.push(change);
    const needs = { text, placeholder: '', readOnly: false, onWrite: () => look(), onChange };
    Object.assign(globalThis, {
      told: heard,
      look: async () => {},
      editor: new editors.RichText(document.body, needs),
    });
  }, note);
const openMarkdown = (note: string) =>
  page.evaluate(text => {
    globalThis.editor?.close();
    const heard: string[] = [];
    const onChange = (change: string) => heard.push(change);
    Object.assign(globalThis, {
      told: heard,
      look: async () => {},
      editor: new editors.MarkdownText(document.body, text, { onWrite: () => look(), onChange }),
    });
  }, note);

/** At the beginning of the note. */
async function type(text: string): Promise<void> {
  await page.focus('[contenteditable]');
  await page.keyboard.press('Control+Home');
  await page.keyboard.type(text);
}
const show = (text: string) => page.evaluate(async given => void (await editor!.show(given)), text);
/** When somebody begins to write, the page learns of this text. */
const lookFinds = (text: string) =>
  page.evaluate(given => {
    look = () => Promise.resolve(given).then(newest => void editor!.show(newest));
  }, text);
const heard = (text: string) => expect.poll(() => page.evaluate(() => told.at(-1))).toBe(text);

let seed = 1;
/** Below a limit; the same ones in each run. */
function random(limit: number): number {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed % limit;
}
const pick = <Value>(values: Value[]): Value => values[random(values.length)]!;
const some = <Value>(most: number, make: () => Value): Value[] =>
  Array.from({ length: random(most + 1) }, make);

const texts = ['a', '字', ' ', '  b  ', '　　', '\u2003', '<b>&amp;', '👩‍🚀', '"c"', 'd '];
const formats = [
  ...[{ bold: true }, { italic: true }, { underline: true }, { strike: true }, { size: 'huge' }],
  ...[{ color: '#e60000' }, { background: '#ffff00' }, { link: 'https://a.example/?b=1&c=%20' }],
];
const lineFormats = [
  ...['ordered', 'bullet', 'checked', 'unchecked'].map(list => ({ list })),
  ...[{ indent: 1 }, { indent: 8 }, { align: 'center' }],
];
const attributes = (among: object[]) => Object.assign({}, ...some(3, () => pick(among)));
const randomLine = () => [
  ...some(5, () => ({
    insert: random(9) ? pick(texts) : { image: 'https://a.example/b.png' },
    attributes: attributes(formats),
  })),
  { insert: '\n', attributes: attributes(lineFormats) },
];

test('whatever people write comes back from the stored text', async () => {
  const documents = Array.from({ length: 200 }, () => [randomLine(), ...some(6, randomLine)].flat());
  const seen = await page.evaluate(written => {
    const open = (text: string, readOnly: boolean, onChange: (text: string) => void) =>
      new editors.RichText(document.body, {
        text,
        placeholder: '',
        readOnly,
        onWrite: async () => {},
        onChange,
      });
    return written.map(ops => {
      let stored = '';
      const first = open('', false, text => {
        stored = text;
      });
      first.quill.setContents(ops);
      const before = first.quill.getContents().ops;
      first.close();
      const second = open(stored, true, () => {});
      const after = second.quill.getContents().ops;
      second.close();
      return { stored, before, after };
    });
  }, documents);
  expect(seen.filter(({ before, after }) => !isDeepStrictEqual(after, before))).toEqual([]);
});

test.each([
  ['<div>　　开头&nbsp; 两格</div>', '<p>x　　开头 &nbsp;两格</p>'],
  [
    '<h1>a</h1><table><tr><th>b</th><td>c</td></tr></table><font color="#f00">d</font>',
    '<p>xa</p><table><tbody><tr><td data-row="1"><strong>b</strong></td><td data-row="1">c</td></tr></tbody></table><p><span style="color: rgb(255, 0, 0);">d</span></p>',
  ],
  [
    '<p>a</p><table><tr><td rowspan="2">b</td><td><div>c</div><div>d</div></td></tr><tr><td><ul><li>e</li></ul></td></tr><tr><td>f</td><td colspan="100">g</td></tr></table>',
    '<p>xa</p><table><tbody><tr><td data-row="1">b</td><td data-row="1">c<br>d</td></tr><tr><td data-row="2"><br></td><td data-row="2">e</td></tr><tr><td data-row="3">f</td><td data-row="3">g</td></tr></tbody></table>',
  ],
  [
    '<div style="white-space: pre-wrap">a:\n  b\n\nc</div><p>10<sup>6</sup></p>',
    '<p>xa:</p><p>&nbsp;&nbsp;b</p><p><br></p><p>c</p><p>10<sup>6</sup></p>',
  ],
  [
    '<div><i>a</i>\n<span style="display: block">b</span></div><div style="display: flex"><span>c</span><span>d</span></div>',
    '<p><em>xa</em></p><p>b</p><p>c d</p>',
  ],
  [
    '<div style="white-space: pre-line">a  b\n  c<ul>\n<li>d</li>\n<li>e</li>\n</ul></div><div style="display: flex">\n<svg></svg>\n<b>f</b>\n<i>g</i>\n</div>',
    '<p>xa b</p><p>c</p><ul><li data-list="bullet">d</li><li data-list="bullet">e</li></ul><p><strong>f</strong> <em>g</em></p>',
  ],
  [
    '<p>a</p><ul data-checked="true"><li>b</li></ul><ol><li>c</li></ol>',
    '<p>xa</p><ul><li data-list="checked">b</li></ul><ol><li data-list="ordered">c</li></ol>',
  ],
  [
    '<p>a <a href="#b">b</a><img src="https://a.example/c.png" width="90"></p>',
    '<p>xa <a href="#b" rel="noopener noreferrer" target="_blank">b</a><img src="https://a.example/c.png" width="90"></p>',
  ],
  ['<p>a<img src="//a.example/b.png"></p>', '<p>xa<img src="https://a.example/b.png"></p>'],
  ['<p>a<script>b()</script><a href="javascript:c()">c</a><img src="d" onerror="e()"></p>', '<p>xac</p>'],
])('the note %s that somebody else wrote keeps all that is in it', async (note, changed) => {
  await openRichText(note);
  await type('x');
  await heard(changed);
  await page.keyboard.press('Backspace');
  await heard(note);
});

test('a markdown note keeps the ends of its lines', async () => {
  await openMarkdown('a\r\nb');
  await type('x');
  await heard('xa\r\nb');
  await show('xa\nb');
  await page.keyboard.press('Backspace');
  await heard('a\r\nb');
});

for (const [kind, open, line] of [
  ['rich text', openRichText, (text: string) => `<p>${text}</p>`],
  ['markdown', openMarkdown, (text: string) => text],
] as const) {
  test(`a half typed word is in the ${kind}, too`, async () => {
    await open(line('a'));
    await type('x');
    const input = await page.context().newCDPSession(page);
    await input.send('Input.imeSetComposition', { text: 'ni hao', selectionStart: 6, selectionEnd: 6 });
    await heard(line('xni haoa'));
    await input.send('Input.insertText', { text: '你好' });
    await heard(line('x你好a'));
  });

  test(`what was written elsewhere stands beside what is being typed in the ${kind}`, async () => {
    await open(line('one two'));
    await type('new ');
    await heard(line('new one two'));
    // The page gives back what it was told.
    await show(line('new one two'));
    await page.keyboard.type('er');
    await show(line('new one two three'));
    await heard(line('new erone two three'));
    await page.keyboard.type('!');
    await heard(line('new er!one two three'));
  });

  test(`whoever begins to write goes on at the same words of the newest ${kind}`, async () => {
    await open(line('one two three'));
    await lookFinds(line('zero one two four'));
    await type('');
    for (let count = 0; count < 4; count++) await page.keyboard.press('ArrowRight');
    await page.keyboard.type('x');
    await heard(line('zero one xtwo four'));
    expect(await page.evaluate(() => told)).toEqual([line('zero one xtwo four')]);
  });
}

test('a word that is being composed waits for what was written elsewhere', async () => {
  await openRichText('<p>one</p>');
  await lookFinds('<p>zero one</p>');
  await type('');
  const input = await page.context().newCDPSession(page);
  await input.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
  // Longer than a look may take.
  await page.waitForTimeout(700);
  await input.send('Input.insertText', { text: '你' });
  await heard('<p>zero 你one</p>');
  expect(await page.evaluate(() => told)).toEqual(['<p>zero 你one</p>']);
});

const paste = (text: string, type = 'text/plain') =>
  page.evaluate(
    ([text, type]) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData(type, text);
      const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      document.querySelector('[contenteditable]')!.dispatchEvent(paste);
    },
    [text, type] as const,
  );

test('other programs get ordinary blanks', async () => {
  await openRichText('<p>a b&nbsp; c</p><p>d e</p>');
  await type('');
  await page.keyboard.press('Control+a');
  const copied = await page.evaluate(() => {
    const clipboardData = new DataTransfer();
    const copy = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true });
    document.querySelector('.ql-editor')!.dispatchEvent(copy);
    return clipboardData.getData('text/html');
  });
  expect(copied).toBe('<p>a b &nbsp;c</p><p>d e</p>');
});

test('what is written behind a raised digit stands on the line', async () => {
  await openRichText('<p>20 m<sup>2</sup></p>');
  await page.focus('.ql-editor');
  await page.keyboard.press('Control+End');
  await page.keyboard.type('!');
  await heard('<p>20 m<sup>2</sup>!</p>');
});

/** Without waiting for the page, which may be busy. */
async function typeAhead(letters: string): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const send = (text: string) =>
    session.send('Input.dispatchKeyEvent', { type: 'keyDown', key: text, text, unmodifiedText: text });
  await Promise.all(Array.from(letters, send));
}

test.each([
  ['a note', openRichText, '<p><strong>ab</strong>cd</p>', '<p><strong>abone two (three) 4</strong>cd</p>'],
  ['a Markdown note', openMarkdown, 'abcd', 'abone two (three) 4cd'],
])('letters that reach %s late go in together, and in their order', async (_, open, note, written) => {
  await open(note);
  await page.focus('[contenteditable]');
  for (const key of ['Control+Home', 'ArrowRight', 'ArrowRight']) await page.keyboard.press(key);
  const writes = page.evaluate(async () => {
    let writes = 0;
    document.querySelector('[contenteditable]')!.addEventListener('input', () => writes++);
    for (const end = performance.now() + 800; performance.now() < end; );
    await new Promise(resolve => setTimeout(resolve, 200));
    return writes;
  });
  const letters = 'one two (three) 4';
  await typeAhead(letters);
  await heard(written);
  expect(await writes).toBeLessThan(letters.length / 2);
});

test('letters that still wait when a dialog opens are written', async () => {
  await openRichText('<p>ab</p>');
  await page.focus('.ql-editor');
  await page.keyboard.press('Control+End');
  const opened = page.evaluate(() => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      document.body.inert = true;
    };
    port2.postMessage('');
    for (const end = performance.now() + 800; performance.now() < end; );
  });
  await typeAhead('cdef');
  await opened;
  await heard('<p>abcdef</p>');
  await page.evaluate(() => {
    document.body.inert = false;
  });
});

test('a hundred thousand typed lines can be pasted', async () => {
  await openRichText('');
  const length = await page.evaluate(() => {
    const html = `<div style="white-space: pre-wrap">${'a\n'.repeat(100_000)}</div>`;
    return (editor as RichText).quill.clipboard.convert({ html }).length();
  });
  expect(length).toBe(199_999);
});

test('a date at the beginning of a line stays, and lists begin and go on with their numbers', async () => {
  await openRichText('');
  await type('24. December');
  await page.keyboard.press('Enter');
  await page.keyboard.type('1. a');
  await page.keyboard.press('Enter');
  await page.keyboard.type('2. b');
  const item = (text: string) => `<li data-list="ordered">${text}</li>`;
  await heard(`<p>24. December</p><ol>${item('a')}${item('b')}</ol>`);
});

test('a new item above a ticked one leaves it its tick', async () => {
  const item = (text: string, list: string) => `<li data-list="${list}">${text}</li>`;
  await openRichText(`<ul>${item('milk', 'checked')}</ul>`);
  await type('');
  for (const key of ['Enter', 'ArrowUp', 'b', 'Control+End', 'Enter', 'c']) await page.keyboard.press(key);
  await heard(`<ul>${item('b', 'unchecked')}${item('milk', 'checked')}${item('c', 'unchecked')}</ul>`);
});

test('a new line leaves the dates of those below', async () => {
  await openMarkdown('24. a\n25. b');
  await type('');
  for (const key of ['Control+Home', 'End', 'Enter', 'c']) await page.keyboard.press(key);
  await heard('24. a\nc\n25. b');
});

test('a list right below dates goes on', async () => {
  await openMarkdown('24. a\n25. b\n\n1. c');
  await type('');
  for (const key of ['Control+End', 'Enter', 'd']) await page.keyboard.press(key);
  await heard('24. a\n25. b\n\n1. c\n2. d');
});

test('a new line leaves the dates of a month that has begun', async () => {
  await openMarkdown('31. a\n1. b\n2. c');
  await type('');
  for (const key of ['ArrowDown', 'End', 'Enter', 'd']) await page.keyboard.press(key);
  await heard('31. a\n1. b\nd\n2. c');
});

test('a list goes on behind an item with lines of its own', async () => {
  await openMarkdown('1. a\n   - b\n2. c');
  await type('');
  for (const key of ['Control+End', 'Enter', 'd']) await page.keyboard.press(key);
  await heard('1. a\n   - b\n2. c\n3. d');
});

test('a line is begun below a date without parting it', async () => {
  await openMarkdown('24. a');
  await type('');
  for (const key of ['Control+Enter', 'b']) await page.keyboard.press(key);
  await heard('24. a\nb');
});

test('a line that is moved stays a line', async () => {
  await openRichText('<p>a</p><p>b</p><p>c</p>');
  await page.click('.ql-editor p >> nth=1');
  for (const key of ['Home', 'Shift+ArrowDown', 'Control+x', 'Control+Home', 'Control+v'])
    await page.keyboard.press(key);
  await heard('<p>b</p><p>a</p><p>c</p>');
});

test('a copied line that is pasted behind the words of a list stays in the list', async () => {
  const list = (text: string) => `<p>a</p><ul><li data-list="bullet">${text}</li></ul>`;
  await openRichText(list('b'));
  await type('');
  for (const key of ['Shift+ArrowDown', 'Control+c', 'Control+End', 'Control+v'])
    await page.keyboard.press(key);
  await heard(list('ba'));
});

test.each([
  { words: 'in the place of a whole line', clickCount: 3, line: 'cd' },
  { words: 'behind two clicks at the end of a line', clickCount: 2, line: 'acd' },
])('new words $words leave the next one', async ({ clickCount, line }) => {
  const item = '<ul><li data-list="bullet">b</li></ul>';
  await openRichText(`<p>a</p>${item}`);
  await page.click('.ql-editor p', { clickCount });
  await page.keyboard.type('cd');
  await heard(`<p>${line}</p>${item}`);
});

test('new words in the place of a whole note leave nothing of it', async () => {
  await openRichText('<p>a</p><p><br></p>');
  await type('');
  for (const key of ['Control+a', 'b']) await page.keyboard.press(key);
  await heard('<p>b</p>');
});

test('new words in the place of a whole line leave the next one, also in Markdown', async () => {
  await openMarkdown('# a\n- b\n- c');
  await page.getByText('# a').click({ clickCount: 3 });
  await page.keyboard.type('# de');
  await heard('# de\n- b\n- c');
});

test('a short bold line of a web page stays a line', async () => {
  await openRichText('');
  await type('');
  await paste('<b>a</b><span style="color: red"></span><div>b</div><div><span></span></div>c', 'text/html');
  await heard('<p><strong>a</strong></p><p>b</p><p><br></p><p>c</p>');
});

test('an empty element of a note joins no words', async () => {
  await openRichText('<p>a:<span></span>\n<b>b</b></p>');
  await type('x');
  await heard('<p>xa: <strong>b</strong></p>');
});

test('the end of a line can be moved alone', async () => {
  await openRichText('<p>ab</p><p>c</p>');
  await type('');
  for (const key of ['End', 'Shift+ArrowRight', 'Control+x', 'ArrowLeft', 'Control+v'])
    await page.keyboard.press(key);
  await heard('<p>a</p><p>bc</p>');
});

test.each([
  { note: 'a note', open: openRichText, lines: (text: string) => `<p>${text}</p><p>c</p>` },
  { note: 'a Markdown note', open: openMarkdown, lines: (text: string) => `${text}\nc` },
])('what is pasted in the place of a whole line of $note leaves the next one', async ({ open, lines }) => {
  for (const pasted of ['b', 'b\n']) {
    await open(lines('a'));
    await page.getByText('a', { exact: true }).click({ clickCount: 3 });
    await paste(pasted);
    await heard(lines('b'));
  }
});

test('lines that are pasted into a cell stay in it, also as a list', async () => {
  await openRichText('<table><tr><td>a</td><td>b</td></tr></table>');
  await page.click('td');
  await page.keyboard.press('End');
  await paste('<p>c</p><p>d</p>', 'text/html');
  await page.click('.ql-list[value="bullet"]');
  await heard('<table><tbody><tr><td data-row="1">ac<br>d</td><td data-row="1">b</td></tr></tbody></table>');
  await paste('\r\ne');
  await page.keyboard.press('Backspace');
  await page.keyboard.type('f');
  await heard(
    '<table><tbody><tr><td data-row="1">ac<br>d<br>f</td><td data-row="1">b</td></tr></tbody></table>',
  );
});

test('rows that are pasted one after the other stay apart', async () => {
  await openRichText('');
  await type('');
  for (const row of ['<td>a</td><td>b</td>', '<td>c</td><td>d</td>'])
    await paste(`<table><tr>${row}</tr></table>`, 'text/html');
  expect(await page.locator('.ql-editor tr').allInnerTexts()).toEqual(['a\tb', 'c\td']);
});

test('a table that is pasted amid the words of a list parts them', async () => {
  await openRichText('<ul><li data-list="bullet">ab</li></ul>');
  await page.click('.ql-editor li');
  for (const key of ['End', 'ArrowLeft']) await page.keyboard.press(key);
  await paste('<table><tr><td>c</td><td>d</td></tr></table>', 'text/html');
  expect(await page.locator('.ql-editor li, .ql-editor td').allInnerTexts()).toEqual(['a', 'c', 'd', 'b']);
});

test('what is typed into a cell stays there when somebody else has put a row above it', async () => {
  const table = (...rows: string[]) => `<table>${rows.map(row => `<tr>${row}</tr>`).join('')}</table>`;
  const below = ['<td>a</td><td>b</td>', '<td>c</td><td>d</td>'];
  await openRichText(table(...below));
  await page.click('td >> nth=1');
  await page.keyboard.press('End');
  await page.keyboard.type('x');
  await show(table('<td>e</td><td>f</td>', ...below));
  await page.keyboard.type('y');
  expect(await page.locator('.ql-editor tr').allInnerTexts()).toEqual(['e\tf', 'a\tbxy', 'c\td']);
});

test.each([
  ['list', (text: string) => `<ul><li data-list="bullet">${text}</li></ul>`],
  [
    'table',
    (text: string) =>
      `<table><tbody><tr><td data-row="1">a<br>b</td><td data-row="1">c</td></tr><tr><td data-row="2">${text}</td><td data-row="2">d</td></tr></tbody></table>`,
  ],
])('whoever types in a %s goes on at the same word while somebody else writes there', async (_, around) => {
  await openRichText(around('one two'));
  await page.click('text=one two', { position: { x: 1, y: 5 } });
  await page.keyboard.press('ArrowRight');
  await page.keyboard.type('x');
  await show(around('one two three'));
  await page.keyboard.type('y');
  await show(around('one two four'));
  await page.keyboard.type('z');
  await heard(around('oxyzne two four'));
});

test('many pasted lines come into their place, and can be undone', async () => {
  const lines = Array.from({ length: 200 }, (_, number) => `line ${number}`);
  await openRichText('<p><strong>ab</strong></p><p>c</p>');
  await type('');
  await page.keyboard.press('ArrowRight');
  await paste(lines.join('\n'));
  const bold = (text: string) => `<p><strong>${text}</strong></p>`;
  const pasted = `a${lines.join('\n')}b`.split('\n').map(bold).join('');
  await heard(`${pasted}<p>c</p>`);
  await page.keyboard.type('!');
  await heard(`${pasted.replace('199b', '199!b')}<p>c</p>`);
  // What follows within a second is undone with it.
  for (let count = 0; count < 2; count++) await page.keyboard.press('Control+z');
  await heard('<p><strong>ab</strong></p><p>c</p>');
});

const picture = /<img src="data:image\/\w+;base64,[^"]+">/;

/** In the place of the selected letter, if there is one. */
const insertPicture = (width: number, height: number, place: number, selected = 0) =>
  page.evaluate(
    async ([width, height, place, selected]) => {
      const canvas = new OffscreenCanvas(width, height);
      const pen = canvas.getContext('2d')!;
      const noise = pen.createImageData(width, height);
      for (let start = 0; start < noise.data.length; start += 65_536)
        crypto.getRandomValues(noise.data.subarray(start, start + 65_536));
      pen.putImageData(noise, 0, 0);
      const file = new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' });
      const { quill } = editor as RichText;
      quill.setSelection(place, selected);
      quill.uploader.upload(quill.getSelection(true), [file]);
    },
    [width, height, place, selected] as const,
  );
const stored = () => page.evaluate(() => told.at(-1) ?? '');

test('a picture comes into its place while the person types on', async () => {
  await openRichText('<p>abc</p>');
  await page.focus('.ql-editor');
  await insertPicture(3000, 1000, 1, 1);
  await page.keyboard.type('NEWWORD', { delay: 10 });
  await expect.poll(async () => (await stored()).replace(picture, '|')).toBe('<p>a|NEWWORDc</p>');
  expect((await stored()).length).toBeLessThan(1_000_000);
});

test('a picture in the place of a whole line leaves the next one', async () => {
  await openRichText('<p>a</p><p>b</p>');
  await page.focus('.ql-editor');
  await insertPicture(20, 20, 0, 2);
  await expect.poll(async () => (await stored()).replace(picture, '|')).toBe('<p>|</p><p>b</p>');
});

test('whoever types on once a picture is there writes behind it', async () => {
  await openRichText('<p>abc</p>');
  await page.focus('.ql-editor');
  await insertPicture(20, 20, 3);
  await expect.poll(stored).toMatch(picture);
  await page.keyboard.type('d');
  await expect.poll(async () => (await stored()).replace(picture, '|')).toBe('<p>abc|d</p>');
});

test('a picture is undone without the words before it', async () => {
  await openRichText('');
  await type('abc');
  await insertPicture(20, 20, 3);
  await expect.poll(stored).toMatch(picture);
  await page.keyboard.press('Control+z');
  await heard('<p>abc</p>');
});
