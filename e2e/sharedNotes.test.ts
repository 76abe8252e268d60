import type { Browser, Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { NoteClient } from '../cloud/client/NoteClient';
import { demoAccount, setAhead } from './client';
import { Machine } from './machine';
import { startBrowser } from './startBrowser';

let machine: Machine;
/** The same person's. */
let otherMachine: Machine;
let notes: NoteClient;
let page: Frame;
let otherPage: Frame;
let browser: Browser;
beforeAll(async () => {
  machine = await Machine.start();
  const user = machine.cloudClient();
  await user.signIn(demoAccount);
  notes = new NoteClient(user);
  page = await openNotes(machine);
  browser = await startBrowser();
});
afterAll(async () => {
  await browser?.close();
  await otherMachine?.stop();
  await machine?.stop();
});

async function openNotes(on: Machine): Promise<Frame> {
  const page = await (await on.startClient()).signIn();
  await page.evaluate(() => {
    location.hash = '/files/note';
  });
  await page.locator('.note-row').first().waitFor();
  return page;
}

const press = (keys: string) => page.page().keyboard.press(keys);
const text = (on: Frame) => on.locator('.ql-editor, .cm-content');

/** The button hears a moment late of what is typed, so it alone doesn't tell that this is saved. */
async function saves(on: Frame, word: string): Promise<void> {
  const latest = async () => (await notes.get((await notes.list())[0]!.note_id)).body;
  await expect.poll(latest).toContain(word);
  await on.getByRole('button', { name: '已保存' }).waitFor();
}

async function writeNote(): Promise<void> {
  await page.getByRole('button', { name: '新建', exact: true }).click();
  await page.getByRole('menuitem', { name: '新建笔记' }).click();
  await text(page).and(page.locator(':focus')).waitFor();
  const { keyboard } = page.page();
  await keyboard.type('Sails & ropes');
  await press('Enter');
  await press('Control+b');
  await keyboard.type('blue');
  await saves(page, 'blue');
}

test('whoever only reads notes changes none, and nothing in them acts', async () => {
  const messages: string[] = [];
  page.page().on('dialog', dialog => messages.push(dialog.message()));
  const before = await notes.list();
  await page.locator('.note-row').first().click();
  for (const [place, { note_title }] of before.entries()) {
    if (place) await press('ArrowDown');
    await page.locator('.note-row[aria-selected="true"]', { hasText: note_title }).waitFor();
    await text(page).waitFor();
  }
  // Notes are saved in the order of their changes, so this one is the last.
  await writeNote();
  expect((await notes.list()).slice(1)).toEqual(before);
  expect(messages).toEqual([]);
});

test('a note looks the same on another machine, and to a visitor who knows its code', async () => {
  otherMachine = await Machine.start({ cloud: machine.cloud });
  otherPage = await openNotes(otherMachine);
  await otherPage.locator('.note-row', { hasText: 'Sails & ropes' }).click();
  await text(otherPage).getByText('blue').waitFor();
  expect(await text(otherPage).innerHTML()).toBe(await text(page).innerHTML());

  await page.getByRole('button', { name: '分享', exact: true }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('radio', { name: '随机生成' }).click();
  await dialog.getByRole('button', { name: '创建链接' }).click();
  await page.getByText('链接已复制').waitFor();
  const copied = await page.evaluate(() => window.vdBridge!.clipboard.readText());
  const [, link, code] = /^链接：(\S+) 提取码：(\w+)$/.exec(copied)!;
  const visitor = await browser.newPage();
  await visitor.goto(link!);
  expect(await visitor.textContent('body')).not.toContain('Sails');
  await visitor.getByRole('textbox').fill(code!);
  await visitor.keyboard.press('Enter');
  await visitor.getByRole('heading', { name: 'Sails & ropes' }).waitFor();
  await visitor.frameLocator('iframe').locator('strong', { hasText: 'blue' }).waitFor();
});

test('two machines that have a note open write in it by turns', async () => {
  // The dialog with the link.
  await press('Escape');
  const before = (await notes.list()).length;
  let expected = await text(page).innerText();
  for (const [on, word] of [
    [otherPage, 'one'],
    [page, 'two'],
    [otherPage, 'three'],
  ] as const) {
    // So long a note is taken for known.
    await setAhead(on, 10_000);
    await text(on).click();
    await on.page().keyboard.press('Control+End');
    await on.page().keyboard.type(` ${word}`);
    expected += ` ${word}`;
    await expect.poll(() => text(on).innerText()).toBe(expected);
    await saves(on, word);
  }
  expect(await notes.list()).toHaveLength(before);
});
