import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { answerDialog } from './answerDialog';
import { heard, invoke, invokeSync } from './bridge';
import { type Client, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let client: Client;
let index: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  client = await machine.startClient();
  index = await client.signIn();
});
afterAll(() => machine?.stop());

const openTab = (tabId: string, url = `${index.url().replace(/#.*/, '')}?tab=${tabId}`) =>
  invoke(index, channels.tab.create, { tabId, title: tabId, url });
const switchTo = (tabId: string) => index.evaluate(id => vdBridge.tab.switchTab(id), tabId);
const closeTab = (tabId: string) => index.evaluate(id => vdBridge.tab.closeTab(id), tabId);
const openTabs = async () => (await invoke(index, channels.tab.list)).map(tab => tab.tabId);
const markedTab = async () => (await client.page('tab-bar')).locator('[aria-current]').textContent();

test('the main page talks to the host', async () => {
  const refreshes = await heard(index, channels.tab.refresh);
  const [version, language] = await index.evaluate(() => [vdAppVersion, vdInitialLanguage]);
  expect(version).toMatch(/^\d+\.\d+\.\d+$/);
  expect(language).toBe('zh-CN');
  expect(await invokeSync(index, channels.version.getAppVersionSync)).toBe(version);
  expect(await openTabs()).toEqual(['index']);
  await (await client.page('tab-bar')).getByRole('button', { name: '刷新' }).click();
  await until(async () => (await refreshes()).length === 1);
});

test('a page that brings something into view leaves the window as it is', async () => {
  await index.evaluate(() => document.body.scrollIntoView({ block: 'end' }));
  expect((await (await index.frameElement()).boundingBox())?.y).toBe(0);
});

test('a page can only ask for what is there', async () => {
  const failure = (channel: string) =>
    index.evaluate(name => {
      try {
        return vdBridge.ipc.invoke(name as never).catch(error => `later: ${error.message}`);
      } catch (error) {
        return `at once: ${(error as Error).message}`;
      }
    }, channel);
  expect(await failure('nope')).toBe('at once: Forbidden IPC channel: nope');
  expect(await failure(channels.disk.list)).toBe('later: No handler for disk.list');
});

test('files and folders dropped on the page show their local paths, also when it is drawn anew meanwhile', async () => {
  const file = path.join(machine.folder, '一 file.txt');
  const folder = path.join(machine.folder, 'empty folder');
  writeFileSync(file, 'hello');
  mkdirSync(folder);
  const dropped = await index.evaluateHandle(() => {
    const paths: string[] = [];
    vdBridge.dragdrop.onDragDropEvent(event => {
      if (event.type === 'drop') paths.push(...event.files.map(each => each.path));
    });
    const row = document.createElement('div');
    row.style.cssText = 'position: fixed; inset: 0; z-index: 9999';
    document.body.append(row);
    // Whoever takes the drop says so first.
    const { preventDefault } = Event.prototype;
    Event.prototype.preventDefault = function () {
      preventDefault.call(this);
      if (this.type === 'drop') row.remove();
    };
    return paths;
  });
  const page = index.page();
  const session = await page.context().newCDPSession(page);
  const data = { items: [], files: [file, folder], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  await until(async () => (await dropped.jsonValue()).length === 2);
  expect(await dropped.jsonValue()).toEqual([file, folder]);
});

test('the tab strip that a dialog has hidden comes back with a new page', async () => {
  const strip = await (await client.page('tab-bar')).frameElement();
  await index.evaluate(channel => vdBridge.ipc.send(channel, false), channels.tab.setBarVisible);
  await until(async () => !(await strip.isVisible()));
  await index.evaluate(() => location.reload());
  await until(() => strip.isVisible());
  await index.waitForLoadState();
});

test('the settings window opens once and follows the section', async () => {
  await invoke(index, channels.settings.openSettings, { section: 'about' });
  const settings = await client.page('settings');
  expect(settings.url()).toContain('?section=about');
  await settings.getByText('用户协议').waitFor();
  await invoke(index, channels.settings.openSettings, { section: 'transfer' });
  await settings.getByText('下载位置').waitFor();
});

test('links lead to the system browser and never out of a page', async () => {
  await invoke(index, channels.settings.openSettings);
  const pages = [index, await client.page('tab-bar'), await client.page('settings')];
  const addresses = () => client.frames().map(frame => frame.url());
  const before = addresses();
  const expected: string[] = [];
  for (const [number, page] of pages.entries()) {
    const site = `http://127.0.0.1:9/${number}`;
    await page.evaluate(address => {
      const follow = (href: string, target: string) => {
        const link = Object.assign(document.createElement('a'), { href, target });
        document.body.append(link);
        link.click();
        link.remove();
      };
      follow('file:///etc/hostname', '');
      follow('file:///etc/hostname', '_blank');
      follow(`${address}/link`, '');
      follow(`${address}/blank`, '_blank');
      window.open(`${address}/open`);
    }, site);
    expected.push(`${site}/blank`, `${site}/link`, `${site}/open`);
  }
  await until(() => machine.opened().length >= expected.length);
  expect(machine.opened().sort()).toEqual(expected);
  expect(addresses()).toEqual(before);
});

test('a link that no browser opens says so', async () => {
  const program = path.join(machine.folder, 'bin/xdg-open');
  const working = readFileSync(program);
  writeFileSync(program, '#!/bin/sh\nexit 3\n');
  await index.evaluate(() => void window.open('http://127.0.0.1:9/'));
  await answerDialog(client, async dialog => {
    await dialog.getByText('无法打开链接').waitFor();
    await dialog.getByRole('button', { name: '确定' }).click();
  });
  writeFileSync(program, working);
});

test('web windows show web pages only, one for each key', async () => {
  const site = `http://www.harbel.localhost:${machine.env.VD_CLOUD_PORT}`;
  const open = (url: string) => invoke(index, channels.window.openWebWindow, { url, key: 'site' });
  const from = client.program.output.length;
  await open('javascript:alert(1)');
  await open('file:///etc/hostname');
  await open(`${site}/?token=secret`);
  await open(`${site}/again`);
  const web = await client.frame(site);
  expect(await web.evaluate(() => typeof vdBridge)).toBe('undefined');
  expect(client.frames().filter(frame => /^http|hostname/.test(frame.url()))).toHaveLength(1);
  await client.program.prints(/打开独立窗口: /, from);
  const log = client.program.output.slice(from);
  expect(log.match(/协议不在白名单，忽略:/g)).toHaveLength(2);
  expect(log).not.toContain('secret');
});

test('tabs with other pages get no bridge', async () => {
  const file = path.join(machine.folder, 'outside.html');
  writeFileSync(file, '<title>outside</title>');
  for (const url of [pathToFileURL(file).href, `http://127.0.0.1:${machine.env.VD_CLOUD_PORT}/`]) {
    await openTab('outside', url);
    const outside = await client.frame(url);
    expect(await outside.evaluate(() => typeof vdBridge)).toBe('undefined');
    await closeTab('outside');
  }
});

test('a click in a foreign page opens one window of the system browser, and its links lead on', async () => {
  const site = `http://127.0.0.1:${machine.env.VD_CLOUD_PORT}`;
  await openTab('foreign', `${site}/?foreign`);
  const foreign = await client.frame('?foreign');
  await foreign.evaluate(() => {
    // With this policy the page can't ask the host where it may go.
    document.head.innerHTML = `<meta http-equiv="Content-Security-Policy" content="connect-src 'none'">`;
    document.body.innerHTML =
      '<button>open</button><a href="/next">on</a><a href="http://127.0.0.1:9/out">out</a>';
    document.body.style.margin = '60px'; // below the tab bar
    const open = () => [1, 2, 3].forEach(number => void window.open(`http://127.0.0.1:9/foreign-${number}`));
    document.querySelector('button')!.onclick = open;
    open();
  });
  const opened = () => machine.opened().filter(address => /foreign|out/.test(address));
  await foreign.getByRole('button').click();
  await foreign.getByText('out').click();
  await until(() => opened().length >= 2);
  await foreign.getByText('on', { exact: true }).click();
  await client.frame(`${site}/next`);
  expect(opened().sort()).toEqual(['http://127.0.0.1:9/foreign-1', 'http://127.0.0.1:9/out']);
  await closeTab('foreign');
});

test('a tab keeps its place while another is shown', async () => {
  await index.evaluate(() => {
    document.body.style.height = '5000px';
    scrollTo(0, 700);
  });
  await openTab('other');
  await until(async () => (await markedTab()) === 'other');
  await switchTo('index');
  await until(async () => (await markedTab()) === 'Harbel');
  expect(await index.evaluate(() => scrollY)).toBe(700);
});

test('there are twelve tabs at most, and closing the shown one shows the newest', async () => {
  for (let count = 3; count <= 12; count++) await openTab(`tab-${count}`);
  const twelve = await openTabs();
  expect(twelve).toHaveLength(12);
  await expect(openTab('one-more')).rejects.toThrow('Tab 数量已达上限（12），请先关闭其他 Tab');
  expect(await openTabs()).toEqual(twelve);

  await switchTo('tab-5');
  await closeTab('tab-5');
  await until(async () => (await markedTab()) === 'tab-12');
  expect(await openTabs()).toEqual(twelve.filter(tabId => tabId !== 'tab-5'));
});
