import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { NoteClient } from '../cloud/client/NoteClient';
import { harbelNote } from '../common/wire/harbelNote';
import { answerDialog } from './answerDialog';
import { type Client, demoAccount } from './client';
import { Machine } from './machine';

let machine: Machine;
let notes: NoteClient;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  const user = machine.cloudClient();
  await user.signIn(demoAccount);
  notes = new NoteClient(user);
  client = await machine.startClient();
  page = await client.signIn();
  await page.evaluate(() => {
    location.hash = '/files/note';
  });
});
afterAll(() => machine?.stop());

const press = async (...keys: string[]) => {
  for (const key of keys) await page.page().keyboard.press(key);
};
const type = (text: string) => page.page().keyboard.type(text);
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const focused = (text: string | RegExp) => page.locator(':focus').filter({ hasText: text }).waitFor();
const openNote = (title: string) =>
  page.locator('.note-row:focus[aria-selected="true"]', { hasText: title }).waitFor();
const groupHead = () => page.locator('.note-groups-head__button');
const heads = (text: string) => expect.poll(() => groupHead().textContent()).toBe(text);
const showGroup = async (name: string) => {
  await groupHead().click();
  // Many people double-click everything.
  await page.getByRole('dialog').getByRole('button', { name }).dblclick({ delay: 50 });
};
const refuse = (...names: string[]) =>
  notes.user.control(
    'PUT',
    'faults',
    names.map(name => ({ match: { name }, retcode: 190044 })),
  );
const refusal = (what: string) => page.getByText(`${what}：服务器繁忙，请稍后重试`).waitFor();

test('keys lead through the notes, into their text, and to a new title', async () => {
  await openNote('开放日要准备的');
  await notes.user.control('PUT', 'faults', [{ match: { name: 'NoteDetail' }, delayMs: 3000 }]);
  await press('ArrowDown', 'ArrowDown');
  await openNote('手机上记的');
  await press('F2');
  await type('船票');
  await press('Enter');
  await openNote('船票');
  // Its text is still on its way.
  await press('Enter');
  await focused('班次');
  await refuse();
  await expect.poll(async () => (await notes.list())[0]!.note_title).toBe('船票');
});

test('a deleted note can be found, restored and deleted for good', async () => {
  await page.locator('.note-row', { hasText: '船票' }).click();
  await refuse('NoteDelete');
  await press('Delete', 'Enter');
  await refusal('删除笔记失败');
  await openNote('船票');
  await refuse();
  await press('Delete', 'Enter');
  await openNote('书单');
  await heads('全部笔记(39)');

  await showGroup('最近删除');
  await openNote('船票');
  await page.getByText('90天后自动删除').first().waitFor();
  await page.locator('.note-pane').getByText('班次').click();
  await type('nobody writes here');
  expect(await page.getByText('nobody writes here').count()).toBe(0);
  await button('还原').click();
  await openNote('钥匙放在哪里');
  await heads('最近删除(3)');
  // The safe answer has the focus.
  await press('Delete', 'Enter');
  await openNote('钥匙放在哪里');
  await press('Delete', 'Tab', 'Enter');
  await heads('最近删除(2)');
  await showGroup('全部笔记');
  await heads('全部笔记(40)');
  await openNote('船票');
});

test('groups are made, named and deleted where they are chosen, and count their notes', async () => {
  await button('未分组').press('Enter');
  await button('新建分组').press('Enter');
  await refuse('NoteGroupAdd');
  await type('出海');
  await press('Enter');
  await refusal('分组操作失败');
  await refuse();
  await press('Enter');
  await page.getByRole('dialog').getByRole('button', { name: '出海', pressed: true }).waitFor();
  await button('确定').click();
  await focused('出海');

  await groupHead().press('Enter');
  const groups = page.getByRole('dialog', { name: '笔记分组' });
  await groups.getByRole('button', { name: '出海 1' }).press('Tab');
  await press('Enter');
  await type('读书会');
  await press('Enter');
  await page.getByText('已有同名的分组').waitFor();
  await press('Control+a');
  await type('远航');
  await press('Enter');
  await focused('远航');
  await press('Tab', 'Tab', 'Enter');
  await page.getByRole('alertdialog', { name: '删除分组' }).waitFor();
  await press('Enter');
  await expect
    .poll(async () => (await notes.groups()).map(({ group_name }) => group_name))
    .not.toContain('远航');
  await button('未分组').waitFor();
});

test('a group that was deleted elsewhere is gone after F5, and its notes are there', async () => {
  const { group_id, group_name } = (await notes.groups()).find(group => group.enable_user_oper)!;
  await showGroup(group_name);
  await heads(`${group_name}(10)`);
  await notes.user.call(harbelNote.NoteGroupDel, { group_id });
  // Under a dialog, also one that is just closing, the page isn't refreshed.
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  // Some services write a flag as a number.
  const fault = { match: { name: 'NoteGroupGet' }, fields: { enable_user_oper: 0 } };
  await notes.user.control('PUT', 'faults', [fault]);
  await press('F5');
  await heads('全部笔记(40)');
  await groupHead().click();
  const groups = page.getByRole('dialog', { name: '笔记分组' }).getByRole('listitem');
  expect(await groups.filter({ hasText: '未分组' }).textContent()).toBe('未分组20');
  expect(await groups.filter({ hasText: group_name }).count()).toBe(0);
  await refuse();
});

test('a double click chooses a picture for a note, also one that has to be drawn for it', async () => {
  const vectors = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><circle r="9"/></svg>';
  for (const { name, content, stored } of [
    { name: '船 #1 100%.png', content: readFileSync('resources/icon.png'), stored: 'data:image/png' },
    { name: '船.svg', content: vectors, stored: 'data:image/jpeg' },
  ]) {
    writeFileSync(path.join(machine.env.HOME!, name), content);
    await press('Escape');
    await button('插入图片').click();
    await answerDialog(client, dialog => dialog.getByText(name, { exact: true }).dblclick());
    await page.locator(`.ql-editor img[src^="${stored}"]`).waitFor();
  }
});
