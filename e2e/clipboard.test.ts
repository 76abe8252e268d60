import { mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { CloudClient } from '../cloud/client/CloudClient';
import { invoke } from './bridge';
import { CloudFiles } from './CloudFiles';
import { besideName, type Client, dropFiles, openMainFolder, rowOf, showFiles } from './client';
import { isInstalled, Machine } from './machine';

const programs = ['Xvfb', 'openbox', 'xclip'];

describe.skipIf(!programs.every(isInstalled))('on a desktop', () => {
  let machine: Machine;
  let cloud: CloudClient;
  let files: CloudFiles;
  let client: Client;
  let page: Frame;
  beforeAll(async () => {
    machine = await Machine.start({ display: true });
    cloud = machine.cloudClient();
    files = await CloudFiles.of(cloud);
    client = await machine.startClient();
    page = await client.signIn();
  });
  afterAll(() => machine?.stop());
  beforeEach(() => cloud.control('PUT', 'faults', []));

  const fill = (path: string, files: number, folders = 0) => cloud.fill(path, files, { folders });

  const row = (name: string) => rowOf(page, name);
  const press = (keys: string) => page.page().keyboard.press(keys);
  const says = (text: string) => page.getByText(text, { exact: true }).first().waitFor();
  const dimmed = () => page.locator('.file-row--dimmed').count();

  async function select(...names: string[]): Promise<void> {
    await press('Escape');
    for (const name of names) await row(name).click({ ...besideName, modifiers: ['Control'] });
  }

  /** From the main folder down. */
  async function open(...names: string[]): Promise<void> {
    await openMainFolder(page);
    const way = page.getByRole('navigation', { name: '面包屑导航' });
    for (const name of names) {
      await page.locator('[data-row-name]').getByText(name, { exact: true }).click();
      await way.getByText(name, { exact: true }).waitFor();
    }
  }

  /** As another program does. */
  async function putOnClipboard(type: string, text: string): Promise<void> {
    const file = path.join(machine.folder, 'clip');
    writeFileSync(file, text);
    const xclip = machine.run('xclip', ['-verbose', '-selection', 'clipboard', '-t', type, file]);
    await xclip.prints(/Waiting for selection request/);
  }

  test('copies are pasted again and again, a cut once, and nothing is lost', async () => {
    const [source, target] = [await fill('/来源', 3, 1), await fill('/目标', 0, 1)];
    await open('来源');
    await select('文件 1.txt');
    await press('Control+c');
    await says('已复制 1 项到剪贴板');
    await press('Control+v');
    await says('目标目录与源目录相同');
    await open('目标');
    await press('Control+v');
    await says('已粘贴 1 项');
    await press('Control+v');
    await says('目标位置已存在同名文件/文件夹');
    await open('目标', '文件夹 1');
    await press('Control+v');
    await row('文件 1.txt').waitFor();
    expect(await files.namesIn(target)).toEqual(['文件 1.txt', '文件夹 1']);

    await open('来源');
    await select('文件 2.txt', '文件夹 1');
    await press('Control+x');
    await expect.poll(dimmed).toBe(2);
    await open('来源', '文件夹 1');
    await press('Control+v');
    await says('目标文件是源文件的子文件夹，无法进行粘贴');
    await open('目标', '文件夹 1');
    await press('Control+v');
    await says('已移动 2 项');
    await press('Control+v');
    await open('来源');
    expect(await files.namesIn(source)).toEqual(['文件 1.txt', '文件 3.txt']);

    await select('文件 3.txt');
    await press('Control+x');
    await expect.poll(dimmed).toBe(1);
    await putOnClipboard('UTF8_STRING', 'text of another program');
    await expect.poll(dimmed).toBe(0);
  });

  describe('with files of the file manager', () => {
    const local = (name: string) => path.join(machine.folder, 'local', name);
    const left = () => readdirSync(local('')).toSorted();
    const trashed = () => machine.trashed().map(place => path.basename(place));
    async function cut(...names: string[]): Promise<void> {
      const addresses = names.map(name => pathToFileURL(local(name)).href);
      await putOnClipboard('x-special/gnome-copied-files', ['cut', ...addresses].join('\n'));
      const found = { type: 'file', filePaths: names.map(local), isCut: true };
      await expect.poll(() => invoke(page, channels.clipboard.nativeGetPasteValue)).toEqual(found);
    }
    beforeAll(() => {
      for (const file of ['文件 1.txt', 'new #1.txt', 'album/below/a.txt', 'bad/b.txt', 'bad/b?.txt']) {
        mkdirSync(path.dirname(local(file)), { recursive: true });
        writeFileSync(local(file), file);
      }
    });

    test('cut ones lie in the trash when they are in the cloud; what is skipped or fails stays', async () => {
      const target = await fill('/粘贴', 1);
      await open('粘贴');
      await cut('文件 1.txt', 'new #1.txt', 'album', 'bad');
      await page.locator('.files-page').click({ button: 'right', position: { x: 500, y: 500 } });
      await page.getByRole('menuitem', { name: '粘贴' }).click();
      await page.getByRole('alertdialog').getByRole('button', { name: '跳过' }).click();
      await says('开始上传 3 个文件');
      await expect.poll(trashed).toEqual(['album', 'new #1.txt']);
      await expect.poll(() => files.namesIn(target)).toEqual(['album', 'bad', 'new #1.txt', '文件 1.txt']);
      await expect.poll(left).toEqual(['bad', '文件 1.txt']);
    });

    test('a client that is killed leaves them where they are', async () => {
      const target = await fill('/中断', 0);
      writeFileSync(local('large.bin'), Buffer.alloc(8_000_000, 'large'));
      await open('中断');
      await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 200_000 }]);
      await cut('large.bin');
      await press('Control+v');
      await says('开始上传 1 个文件');
      client.program.signal('SIGKILL');
      await client.program.ended;
      await cloud.control('PUT', 'faults', []);
      client = await machine.startClient();
      page = await showFiles(await client.page('index'));
      await page.locator('.side-entry', { hasText: '传输' }).click();
      expect(left()).toContain('large.bin');
      expect(await files.namesIn(target)).toEqual([]);
    });

    test('it gets what was copied here when somebody pastes, and cut files leave the drive with it', async () => {
      const target = await fill('/下来', 2, 1);
      await fill('/下来/文件夹 1', 1);
      const names = ['文件 1.txt', '文件 2.txt', '文件夹 1', '文件夹 1/文件 1.txt'];
      const top = names.slice(0, 3);
      const onItsWay = path.join(machine.userData, 'pasted');
      /** As a file manager asks. */
      const paste = async () => {
        const asked = machine.run('xclip', [
          '-selection',
          'clipboard',
          '-t',
          'x-special/gnome-copied-files',
          '-o',
        ]);
        await asked.ended;
        const [operation, ...addresses] = asked.output.trim().split('\n');
        const paths = addresses.map(address => fileURLToPath(address)).toSorted();
        return { operation, paths, folder: path.dirname(paths[0] ?? '') };
      };
      await open('下来');
      await row('文件 2.txt').waitFor();
      await press('Control+a');
      await press('Control+c');
      await says('已复制 3 项到剪贴板');
      await open();
      expect(readdirSync(onItsWay)).toEqual([]);
      const [first, second] = [await paste(), await paste()];
      for (const { operation, paths, folder } of [first, second]) {
        expect(operation).toBe('copy');
        expect(paths.map(each => path.basename(each))).toEqual(top);
        expect(readdirSync(folder, { recursive: true }).toSorted()).toEqual(names);
      }
      expect(second.folder).not.toBe(first.folder);

      await open('下来');
      await row('文件 2.txt').waitFor();
      await press('Control+a');
      await press('Control+x');
      await expect.poll(dimmed).toBe(3);
      const { operation, paths } = await paste();
      expect(operation).toBe('cut');
      for (const each of paths) {
        expect(await files.namesIn(target)).toEqual(top);
        renameSync(each, local(`moved ${path.basename(each)}`));
      }
      await says('已移动 3 个文件(夹)到本地');
      expect(await files.namesIn(target)).toEqual([]);
      await expect(paste()).resolves.toMatchObject({ paths: [] });
    });

    test('rows and files are dropped into folders', async () => {
      const target = await fill('/拖动', 4, 2);
      const below = await fill('/拖动/文件夹 1', 0);
      await open('拖动');
      await select('文件 1.txt', '文件 2.txt', '文件夹 2');
      await row('文件 1.txt').dragTo(row('文件夹 2'));
      await row('文件 1.txt').dragTo(row('文件夹 1'));
      await says('已移动 3 项');
      expect(await files.namesIn(below)).toEqual(['文件 1.txt', '文件 2.txt', '文件夹 2']);

      writeFileSync(local('onto.txt'), 'onto');
      writeFileSync(local('beside.txt'), 'beside');
      const { x, y } = (await row('文件夹 1').boundingBox())!;
      await dropFiles(page, [local('onto.txt')], { x: x + 100, y: y + 20 });
      await dropFiles(page, [local('beside.txt')]);
      await row('beside.txt').waitFor();
      await expect.poll(() => files.namesIn(below)).toContain('onto.txt');
      expect(await files.namesIn(target)).toEqual(['beside.txt', '文件 3.txt', '文件 4.txt', '文件夹 1']);

      await select('文件 3.txt');
      await press('Delete');
      await page.getByRole('alertdialog').waitFor();
      await dropFiles(page, [local('onto.txt')]);
      await says('请先关闭对话框，再拖入文件');
      await press('Escape');
    });

    test('nobody waits for what a page has copied that is gone', async () => {
      const offered = async () => {
        const asked = machine.run('xclip', ['-selection', 'clipboard', '-t', 'TARGETS', '-o']);
        await asked.ended;
        return asked.output.includes('x-special/gnome-copied-files');
      };
      for (const end of [() => setTimeout(() => location.reload()), () => void vdBridge.auth.logout()]) {
        await open('拖动');
        await select('文件 4.txt');
        await press('Control+c');
        await expect.poll(offered).toBe(true);
        await page.evaluate(end);
        await expect.poll(offered).toBe(false);
      }
    });
  });
});
