import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame, Keyboard } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { NoteClient } from '../cloud/client/NoteClient';
import { type Client, demoAccount, setAhead } from './client';
import { lastingPort } from './lastingPort';
import { dist, Machine } from './machine';

let machine: Machine;
let client: Client;
let page: Frame;
let keyboard: Keyboard;
/** What the service has, and what others write there. */
let notes: NoteClient;

beforeAll(async () => {
  machine = await Machine.start({ port: lastingPort });
  await enterCloud();
});
afterAll(() => machine?.stop());
beforeEach(async () => {
  await notes.user.control('POST', 'reset');
  client = await machine.startClient();
  await client.signIn();
  await showNotes();
});
afterEach(() => machine.forgetClient());

async function enterCloud(): Promise<void> {
  const user = machine.cloudClient();
  await user.signIn(demoAccount);
  notes = new NoteClient(user);
}

async function startAgain(): Promise<void> {
  client = await machine.startClient();
  await showNotes();
}

async function showNotes(): Promise<void> {
  page = await client.page('index');
  keyboard = page.page().keyboard;
  await page.evaluate(() => {
    location.hash = '/files/note';
  });
  await editor().waitFor();
}

const editor = () => page.locator('.ql-editor, .cm-content');
const row = (title: string) =>
  page.locator('.note-row').filter({ has: page.getByText(title, { exact: true }) });
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** A new note with these words, and the cursor behind them. */
async function begin(text = ''): Promise<void> {
  await button('新建').click();
  await page.getByRole('menuitem', { name: '新建笔记' }).click();
  await expect.poll(() => editor().textContent()).toBe('无标题');
  await editor().click();
  await keyboard.press('Control+A');
  await keyboard.type(text);
}

async function showGroup(shown: string, next: string): Promise<void> {
  await page.locator('.note-groups-head__button').filter({ hasText: shown }).click();
  await page.getByRole('dialog').getByText(next, { exact: true }).click();
}

/** Through the search box at the top. */
async function find(title: string): Promise<void> {
  await button('全局搜索文件名').click();
  await keyboard.type(title);
  await page.locator('.search-entry').filter({ hasText: title }).click();
}

const bodies = async () => {
  const listed = await notes.list();
  return Promise.all(listed.map(async ({ note_id }) => (await notes.get(note_id)).body));
};
/** The texts of the notes in which the word stands. */
const bodiesWith = async (word: string) => (await bodies()).filter(body => body.includes(word));

/** Ten letters a second, until the page has gone. */
function typeOn(): { typed: () => string; ended: Promise<void> } {
  let typed = '';
  const type = async () => {
    for (let place = 0; ; place++) {
      const letter = 'abcdefghijklmnopqrstuvwxyz'[place % 26]!;
      await keyboard.press(letter);
      typed += letter;
      await wait(100);
    }
  };
  return { typed: () => typed, ended: type().catch(() => {}) };
}

test.each([
  { when: 'the client is quit', name: 'quit ', end: () => client.quit(), lost: 0 },
  {
    when: 'it is killed',
    name: 'killed ',
    end: () => machine.killClient(),
    lost: 22,
  },
])('what is typed when $when is there after the next start', async ({ name, end, lost }) => {
  await begin(name);
  const typing = typeOn();
  await expect.poll(() => typing.typed().length).toBeGreaterThan(lost + 10);
  const before = typing.typed();
  await end();
  await typing.ended;
  await startAgain();
  await expect.poll(() => editor().textContent()).toMatch(name);
  const text = (await editor().textContent())!.slice(name.length);
  expect(typing.typed().startsWith(text)).toBe(true);
  expect(text.length).toBeGreaterThanOrEqual(before.length - lost);
  await expect.poll(() => bodiesWith(name)).toEqual([`<p>${name}${text}</p>`]);
});

test('whoever comes back to a new note and writes on adds to it', async () => {
  await button('新建').click();
  await page.getByRole('menuitem', { name: '新建笔记' }).click();
  await expect.poll(() => editor().textContent()).toBe('无标题');
  await keyboard.type('first');
  await row('first').waitFor();
  await row('开放日要准备的').click();
  await expect.poll(() => editor().textContent()).not.toContain('first');
  await row('first').click();
  await expect.poll(() => editor().textContent()).toBe('first');
  await keyboard.type('x');
  await expect.poll(() => bodiesWith('first')).toHaveLength(1);
  expect(await editor().textContent()).toContain('first');
});

test('whoever answers a dialog in the middle of a note goes on where they were', async () => {
  await begin('written before');
  await button('未分组').click();
  await button('新建分组').click();
  await keyboard.type('清单');
  // Meanwhile somebody else writes in front of it.
  await expect.poll(() => bodiesWith(' before')).toHaveLength(1);
  const { note_id } = (await notes.list())[0]!;
  const { body } = await notes.get(note_id);
  await setAhead(page, 10_000);
  await notes.change(note_id, body.replace('<p>', '<p>theirs '));
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await expect.poll(() => editor().textContent()).toMatch(/^theirs /);
  await keyboard.press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: '清单', pressed: true }).waitFor();
  await button('确定').click();
  await keyboard.type(' after');
  await expect.poll(() => editor().textContent()).toMatch(/ before after$/);
});

test('a new Markdown note can be written in at once, though the last one is shown as a preview', async () => {
  const beginMarkdown = async () => {
    await button('新建').click();
    await page.getByRole('menuitem', { name: 'Markdown' }).click();
    await expect.poll(() => editor().textContent()).toBe('# 无标题');
  };
  await beginMarkdown();
  await page.getByRole('radio', { name: '预览' }).click();
  await beginMarkdown();
  await keyboard.type('letters');
  await row('letters').waitFor();
});

test('a note that was written elsewhere keeps its table and its colours when somebody writes in it', async () => {
  await row('手机上记的').click();
  await page.locator('.ql-editor p', { hasText: '带上雨衣' }).click();
  await keyboard.press('End');
  await keyboard.type('!');
  await page.locator('.ql-editor td', { hasText: '7:40' }).click();
  await keyboard.press('End');
  await keyboard.type('?');
  await expect.poll(() => bodiesWith('7:40?')).toHaveLength(1);
  const [body] = await bodiesWith('7:40?');
  expect(body).toMatch(/<tr><td[^>]*><strong>班次<.*<tr><td[^>]*>早班<\/td><td[^>]*>7:40\?<.*<\/table>/);
  expect(body).toMatch(/color: rgb\(15, 88, 85\);">带上雨衣!</);
});

test('whoever double-clicks a size for the next words replaces none of those behind it', async () => {
  const words = 'word '.repeat(60);
  await begin(words);
  await button('字号').click();
  await button('大号').dblclick({ delay: 50 });
  await keyboard.type('!');
  await expect.poll(() => editor().textContent()).toBe(`${words}!`);
});

test('a quit in the middle of a composed word keeps its letters', async () => {
  await begin('中文');
  const session = await page.page().context().newCDPSession(page.page());
  await session.send('Input.imeSetComposition', { text: 'bian', selectionStart: 4, selectionEnd: 4 });
  await expect.poll(() => editor().textContent()).toBe('中文bian');
  expect(await client.quit()).toBe(0);
  await startAgain();
  await expect.poll(() => bodiesWith('中文')).toEqual(['<p>中文bian</p>']);
});

test('nothing shines through the first word of a note while it is composed', async () => {
  await begin();
  const session = await page.page().context().newCDPSession(page.page());
  const hint = () => editor().evaluate(paper => getComputedStyle(paper, '::before').content);
  for (const [text, shown] of [
    ['bian', 'none'],
    ['', '"开始写笔记..."'],
  ] as const) {
    const end = text.length;
    await session.send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
    await expect.poll(hint).toBe(shown);
  }
});

test('whoever writes in thirty notes and changes them at once finds each text in its own', async () => {
  const titles = Array.from({ length: 30 }, (_, number) => `n${number}.`);
  for (const title of titles.toReversed()) await notes.add(`<p>${title}</p>`, { title });
  await page.page().keyboard.press('F5');
  await row(titles[0]!).waitFor();
  for (const [number, title] of titles.entries()) {
    // Behind a new note, or one that the list has come to since, the next one isn't drawn.
    if (number % 5 === 4) await find(title);
    else await row(title).click();
    await expect.poll(() => editor().textContent()).toBe(title);
    await editor().click();
    await keyboard.press('Control+End');
    await keyboard.type('abcdefghijklmnopqrst');
    if (number % 10 === 3) await begin('new');
    if (number % 10 === 8) {
      await showGroup('全部笔记', '未分组');
      await showGroup('未分组', '全部笔记');
    }
    if (number % 10 === 6) {
      await page.evaluate(() => {
        location.hash = '/';
      });
      await wait(20);
      await showNotes();
    }
  }
  const expected = [
    ...titles.map(title => `<p>${title}abcdefghijklmnopqrst</p>`),
    ...Array(3).fill('<p>new</p>'),
  ];
  await expect
    .poll(async () => (await bodies()).filter(body => /^<p>(n\d+\.|new)/.test(body)).toSorted())
    .toEqual(expected.toSorted());
});

test('what is written without the service arrives once it is there again, also after a quit', async () => {
  await machine.cloud.kill();
  for (const text of ['first', 'second', 'third']) await begin(text);
  expect(await client.quit()).toBe(0);
  machine.cloud = machine.run(process.execPath, [path.join(dist, 'cloud/index.js')]);
  await machine.cloud.prints(/cloud ready/);
  await enterCloud();
  await startAgain();
  for (const text of ['first', 'second', 'third'])
    await expect.poll(() => bodiesWith(text)).toEqual([`<p>${text}</p>`]);
});

test.each([
  { when: 'is slow', name: 'slow', fault: { delayMs: 5000 } },
  {
    when: 'works, but its answer gets lost',
    name: 'lost',
    fault: { after: true, drop: true, delayMs: 2000 },
  },
])('a note whose first save $when is one note with the newest text', async ({ name, fault }) => {
  await notes.user.control('PUT', 'faults', [{ match: { name: 'NoteAdd' }, times: 1, ...fault }]);
  const { group_id, group_name } = (await notes.groups()).find(group => group.enable_user_oper)!;
  await begin(`${name} early`);
  await button('保存中...').waitFor();
  await keyboard.type(' and late');
  await row(`${name} early and late`).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '重命名' }).click();
  await keyboard.type(`${name} named`);
  await keyboard.press('Enter');
  await row(`${name} named`).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '更改分组' }).click();
  await page.getByRole('dialog').getByText(group_name).click();
  await button('确定').click();
  await expect
    .poll(async () => (await notes.list()).filter(note => note.note_summary.startsWith(name)))
    .toMatchObject([{ note_title: `${name} named`, group_id, note_summary: `${name} early and late` }]);
  await button('已保存').waitFor();
});

test('two who write in one note both keep their words', async () => {
  const id = await notes.add('<p>both</p>', { title: 'both' });
  await keyboard.press('F5');
  await row('both').click();
  await expect.poll(() => editor().textContent()).toBe('both');
  // So long a note is taken for known.
  await setAhead(page, 10_000);
  await notes.change(id, '<p>both B</p>', { title: 'both B' });
  await page.evaluate(() => dispatchEvent(new Event('focus')));
  await expect.poll(() => editor().textContent()).toBe('both B');

  const outOfReach = [{ match: { protocol: 'harbelNote' }, times: 1000, drop: true }];
  await notes.user.control('PUT', 'faults', outOfReach);
  await editor().click();
  await keyboard.press('Control+End');
  await keyboard.type(' A');
  expect(await client.quit()).toBe(0);
  await notes.user.control('PUT', 'faults', []);
  await notes.change(id, '<p>both B again</p>', { title: 'both B again' });
  await notes.user.control('PUT', 'faults', outOfReach);
  client = await machine.startClient();
  page = await client.page('index');
  // The notice stays only for a moment.
  await notes.user.control('PUT', 'faults', []);
  await page.getByText('在别处也有修改，已另存为新笔记').waitFor();
  await expect.poll(() => bodiesWith('both B A')).toEqual(['<p>both B A</p>']);
  expect((await notes.get(id)).body).toBe('<p>both B again</p>');
});
