import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { type Client, demoAccount, pressKey } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  await cloud.fill('/按键', 60);
  await cloud.fill('/甲/乙', 1);
  await cloud.fill('/空', 0);
  await cloud.control('PATCH', `accounts/${demoAccount}`, { password: 'secret' });
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(() => machine?.stop());

const press = async (...keys: string[]) => {
  for (const key of keys) await pressKey(page, key);
};
const type = (text: string) => page.page().keyboard.type(text);
const hasFocus = (text: string) =>
  page.locator('button:focus, [data-row-id]:focus').filter({ hasText: text }).waitFor();
const selected = () =>
  page.$$eval('[data-row-id][aria-selected=true] [data-row-name]', names =>
    names.map(name => name.textContent),
  );
const click = (role: 'button' | 'radio' | 'checkbox', name: string) =>
  page.getByRole(role, { name, exact: true }).click();

test('a wrong password can be typed anew at once', async () => {
  const field = page.getByRole('textbox', { name: '请输入独立密码' });
  await field.waitFor();
  await press('Enter');
  await page.getByRole('alert').getByText('请输入独立密码').waitFor();
  await type('wrong');
  await press('Enter');
  await page.getByRole('alert').getByText('密码错误').waitFor();
  await type('secret');
  await press('Enter');
  await field.waitFor({ state: 'detached' });
});

test('a list is one stop for Tab, and a click beside it takes no keys away', async () => {
  await click('button', '文件');
  await page.locator('[data-row-name]').getByText('按键', { exact: true }).click();
  await hasFocus('文件 1.txt');
  await press('ArrowDown', 'ArrowDown', 'Tab');
  await page.getByRole('toolbar').locator(':focus').waitFor();
  await press('Shift+Tab');
  for (const [role, name, next] of [
    ['button', '文件', '文件 3.txt'],
    ['radio', '宫格视图', '文件 11.txt'],
    ['radio', '列表视图', '文件 12.txt'],
    ['checkbox', '文件 20.txt', '文件 21.txt'],
    ['button', '用户头像', '文件 22.txt'],
  ] as const) {
    await click(role, name);
    if (name === '用户头像') await press('Escape');
    await hasFocus('.txt');
    await press('ArrowDown');
    await expect.poll(selected).toEqual([next]);
  }
  await press('Control+ArrowDown', 'Control+ArrowDown', 'Control+Space');
  expect(await selected()).toEqual(['文件 22.txt', '文件 24.txt']);
});

test("what is pressed in a dialog of the frame doesn't reach the files behind it", async () => {
  await press('Escape');
  await click('button', '用户头像');
  await click('button', '退出登录');
  await hasFocus('确定');
  await press('Control+a', 'Delete', 'Alt+ArrowLeft');
  expect(await page.evaluate(() => String(getSelection()))).toBe('');
  await press('Escape');
  await hasFocus('文件 24.txt');
  expect(await selected()).toEqual([]);
});

test('a problem can be described at once, and neither a key nor a failure throws the text away', async () => {
  await click('button', '用户头像');
  await click('button', '帮助与反馈');
  const field = page.frameLocator('iframe').getByRole('textbox');
  await expect.poll(() => field.evaluate(text => text === document.activeElement)).toBe(true);
  await type('long');
  await press('Escape');
  expect(await field.inputValue()).toBe('long');
  const send = page.frameLocator('iframe').getByRole('button', { name: '发送' });
  await cloud.control('PUT', 'faults', [{ match: { path: '/feedback.html' }, drop: true }]);
  await send.click();
  await page.frameLocator('iframe').getByText('网络异常，请稍后重试').waitFor();
  expect(await field.inputValue()).toBe('long');
  await cloud.control('PUT', 'faults', []);
  await send.click();
  await hasFocus('文件 24.txt');
});

test('a panel has the keys before the next frame', async () => {
  const more = page.getByRole('button', { name: '更多', exact: true }).first();
  const hasKeys = await more.evaluate(async (button: HTMLElement) => {
    button.click();
    await Promise.resolve();
    return document.activeElement?.matches('[role=dialog]');
  });
  await press('Alt+ArrowLeft', 'Escape');
  await hasFocus('文件 24.txt');
  expect(hasKeys).toBe(true);
});

test('a name keeps its first letter though the list is drawn anew while that is typed', async () => {
  await press('ArrowUp', 'F2', 'Control+a');
  const field = page.locator('input:focus');
  await field.evaluate(input => {
    const list = input.closest('.list-body')!;
    const scroll = () => {
      list.scrollTop += 112;
      list.dispatchEvent(new Event('scroll'));
    };
    input.addEventListener('beforeinput', scroll, { once: true });
  });
  await type('abc');
  const typed = await field.inputValue();
  await press('Escape');
  expect(typed).toBe('abc');
});

test('a file is moved by its menu and the folder tree, and the next one takes its place', async () => {
  await press('Home', 'ContextMenu');
  await page.getByRole('menu').waitFor();
  const move = page.locator('[role=menuitem]:focus', { hasText: '移动到' });
  while (!(await move.count())) await press('ArrowDown');
  await press('Enter');
  await hasFocus('全部');
  const folders = await page.getByRole('treeitem').allTextContents();
  await press(...folders.slice(0, folders.indexOf('甲')).map(() => 'ArrowDown'), 'ArrowRight');
  await page.getByRole('treeitem', { name: '乙' }).waitFor();
  await press('ArrowRight');
  await hasFocus('乙');

  await press('Tab', 'Enter');
  await type('a/b');
  await press('Enter');
  await page.getByRole('alert').waitFor();
  // It is made, and only the answer gets lost.
  const lost = { match: { name: 'DiskDirCreate' }, times: 1, after: true, drop: true };
  await cloud.control('PUT', 'faults', [lost]);
  await press('Control+a');
  await type('丙');
  await press('Enter');
  await page.getByRole('treeitem', { name: '丙' }).waitFor();
  await hasFocus('乙');
  await press('ArrowDown', 'Tab', 'Tab', 'Tab', 'Enter');
  await page.getByText('已移动 1 项').waitFor();
  await hasFocus('文件 2.txt');
  await press('Alt+ArrowLeft');
  await hasFocus('按键');
});

test('whoever only hears the page learns how long a list is, how much is selected, and that nothing is there', async () => {
  const folder = (name: string) => page.getByRole('row', { name: new RegExp(`^${name}, .*文件夹`) });
  await folder('按键').press('Enter');
  await hasFocus('文件 2.txt');
  expect(await page.getByRole('grid').getAttribute('aria-rowcount')).toBe('60');
  const status = await page.locator('.files-page .batch-bar__count').elementHandle();
  expect(await status!.textContent()).toBe('');
  await press('Control+a');
  await expect.poll(() => status!.textContent()).toBe('已选择\u00A059\u00A0项');
  await press('End');
  expect(await page.locator(':focus').getAttribute('aria-rowindex')).toBe('60');
  await press('Escape');
  await page.getByRole('status').filter({ hasText: '已取消选择' }).waitFor();
  await press('Alt+ArrowLeft');

  await folder('空').press('Enter');
  await page.locator(':focus', { hasText: '暂无文件' }).waitFor();
  await page.getByRole('button', { name: '首页' }).click();
  await page.getByRole('button', { name: '笔记' }).press('Enter');
  await page.getByRole('heading', { name: '笔记', exact: true }).waitFor();
  await hasFocus('开放日要准备的');
});
