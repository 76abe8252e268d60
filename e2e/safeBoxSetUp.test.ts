import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { answerDialog } from './answerDialog';
import { invoke } from './bridge';
import { rowOf, until } from './client';
import { Machine } from './machine';

const password = 'open sesame';

test('a safe box is set up with a phone, takes a file, asks for its password after a restart, and gets a new one', async () => {
  const machine = await Machine.start();
  try {
    const cloud = machine.cloudClient();
    let client = await machine.startClient();
    let page = await client.enter();
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    const fill = (field: string, text: string) => page.getByPlaceholder(field).fill(text);

    await press('保险箱');
    await press('开启保险箱');
    await fill('请输入密码（至少 6 位）', password);
    await fill('请再次输入密码', password);
    await press('下一步');
    await page.getByRole('button', { name: '手机验证' }).click();
    await fill('请输入手机号', '13800138000');
    await press('发送验证码');
    const outbox = () => cloud.control('GET', 'outbox') as Promise<{ code: string }[]>;
    const { code } = await until(async () => (await outbox())[0]);
    await press('返回');
    await page.getByRole('button', { name: '手机验证' }).click();
    await page.getByRole('button', { name: /^重发 \d+s$/ }).waitFor();
    await fill('请输入手机号', '13800138000');
    await fill('请输入验证码', code);
    await press('完成');
    await page.getByText('保险箱为空').waitFor();

    writeFileSync(path.join(machine.env.HOME!, 'my diary.txt'), 'dear diary');
    await press('上传文件');
    await answerDialog(client, async dialog => {
      await dialog.getByText('my diary.txt').click();
      await dialog.getByRole('button', { name: '打开' }).click();
    });
    await rowOf(page, 'my diary.txt').waitFor();
    await press('传输');
    await page.getByText('my***ry.txt').waitFor();
    expect(await page.getByText('my diary').count()).toBe(0);

    await client.quit();
    client = await machine.startClient();
    page = await client.page('index');
    await press('保险箱');
    await fill('请输入保险箱密码', 'open sesam');
    await page.page().keyboard.press('Enter');
    await page.getByText('密码错误，还有 4 次机会').waitFor();

    await invoke(page, channels.settings.openSettings, undefined);
    const settings = await client.page('settings');
    const pressThere = (name: string) => settings.getByRole('button', { name, exact: true }).click();
    await pressThere('隐私设置');
    await pressThere('重置');
    // The first way has the focus.
    await settings.locator(':focus', { hasText: '验证手机' }).press('Enter');
    await pressThere('发送验证码');
    const sent = await until(async () => (await outbox())[1]);
    await settings.getByPlaceholder('请输入验证码').fill(sent.code);
    await pressThere('下一步');
    await settings.getByPlaceholder('请输入新保险箱密码（至少6位）').fill('a new one');
    await settings.getByPlaceholder('请再次输入新密码').fill('a new one');
    await pressThere('完成');
    await settings.getByText('重置成功').waitFor();
    await fill('请输入保险箱密码', 'a new one');
    await page.page().keyboard.press('Enter');
    await rowOf(page, 'my diary.txt').waitFor();
  } finally {
    await machine.stop();
  }
});
