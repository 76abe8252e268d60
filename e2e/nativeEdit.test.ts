import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { uploadFile } from '../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { besideName, openMainFolder, rowOf, until } from './client';
import { EditingDesk } from './EditingDesk';
import { hasMousepad, hasWriter, Writer } from './editors';
import { isInstalled } from './machine';
import { hasSmallDisk, SmallDisk } from './SmallDisk';

const name = '空文件.txt';
const sha1Of = (text: string) => createHash('sha1').update(text).digest('hex');
let desk: EditingDesk;
let disk: SmallDisk | undefined;
beforeAll(async () => {
  desk = await EditingDesk.start(({ userData }) => {
    if (hasSmallDisk) disk = new SmallDisk(path.join(userData, 'editBackup'));
  });
});
afterAll(async () => {
  disk?.unmount();
  await desk?.stop();
});
beforeEach(() => desk.faults());

/** What the client keeps of saved edits, of all accounts. */
function snapshots(): string[] {
  const root = path.join(desk.machine.userData, 'editBackup');
  const names = readdirSync(root).flatMap(account => readdirSync(path.join(root, account)));
  return names.filter(name => !name.startsWith('.'));
}
const newSnapshots = (known: string[]) => snapshots().filter(name => !known.includes(name));

test.skipIf(!hasMousepad)('each save in Mousepad is in the cloud, and nothing else is sent', async () => {
  const file = await desk.files.find(name);
  await desk.open(name);
  await desk.mousepad.write(name, 'one');
  await desk.page.getByText(`正在上传 ${name}`).waitFor();
  await desk.arrives(file, 'one');
  await desk.mousepad.write(name, 'two');
  await desk.arrives(file, 'two');

  const sent = await desk.uploads();
  await desk.open(name);
  const { program } = desk.client;
  const heard = program.output.length;
  await desk.mousepad.write(name, 'two');
  await program.prints(/file changed/, heard);
  await desk.mousepad.write(name, 'three');
  await desk.arrives(file, 'three');
  expect(await desk.uploads()).toBe(sent + 1);
  expect(desk.mousepad.windows(name).length).toBe(1);
});

test.skipIf(!hasWriter)('each save in Writer is in the cloud', async () => {
  const name = '项目计划.docx';
  const file = await desk.files.find(name);
  const writer = await Writer.start(desk.machine);
  await desk.open(name);
  for (const text of ['one', 'two']) {
    await writer.write(name, text);
    await expect.poll(async () => Writer.textOf(await desk.files.contentOf(file))).toContain(text);
  }
});

test.skipIf(!hasMousepad).each<{ moment: string; comes(known: string[]): Promise<unknown> }>([
  { moment: 'right after a save', comes: async () => {} },
  { moment: 'when the snapshot is made', comes: known => until(() => newSnapshots(known).length) },
  { moment: 'while it is uploaded', comes: () => until(async () => (await desk.uploads()) > 0) },
])('a client that is killed $moment sends the newest edit at its next start', async ({ moment, comes }) => {
  const file = await desk.files.find(name);
  await desk.open(name);
  await desk.mousepad.write(name, 'before');
  await desk.arrives(file, 'before');
  await desk.files.cloud.control('POST', 'reset');
  await desk.faults({ match: { path: '/upload/' }, delayMs: 3000 });

  const known = snapshots();
  await desk.mousepad.write(name, 'killed');
  await comes(known);
  desk.client.program.signal('SIGKILL');
  await desk.client.program.ended;
  await desk.mousepad.write(name, `down ${moment}`);
  await desk.faults();
  await desk.startAgain();
  await desk.arrives(file, `down ${moment}`);
  await desk.mousepad.write(name, 'after');
  await desk.arrives(file, 'after');
});

test.skipIf(!hasMousepad)('of many quick saves the last is in the cloud', async () => {
  const file = await desk.files.find(name);
  const known = snapshots();
  await desk.open(name);
  await desk.mousepad.write(name, '1');
  await desk.mousepad.write(name, '2');
  await desk.arrives(file, '2');

  await desk.faults({ match: { path: '/upload/' }, delayMs: 2000, times: 1 });
  const seen = new Set<string>();
  for (const text of ['3', '4', '5', '6', '7']) {
    await desk.mousepad.write(name, text);
    await wait(1000);
    seen.add(await desk.textOf(file));
  }
  await desk.arrives(file, '7');
  // Then nothing is on its way any more.
  await until(() => !newSnapshots(known).length);
  seen.add(await desk.textOf(file));
  expect([...seen]).toEqual([...seen].toSorted());
});

test.skipIf(!hasMousepad || !hasSmallDisk)('a save that finds the disk full is sent later', async () => {
  const file = await desk.files.find(name);
  await desk.open(name);
  const known = snapshots();
  await desk.mousepad.write(name, 'room');
  await desk.arrives(file, 'room');
  await until(() => !newSnapshots(known).length);
  disk!.fill();
  await desk.mousepad.write(name, 'full');
  await desk.client.program.prints(/freeze backup failed/);
  disk!.makeRoom();
  await desk.arrives(file, 'full');
});

test.skipIf(!hasMousepad)('what is saved while another account is signed in waits for its own', async () => {
  const file = await desk.files.find(name);
  await desk.open(name);
  await desk.mousepad.write(name, 'mine');
  await desk.arrives(file, 'mine');
  await desk.signOut();
  await desk.signIn('new');
  await desk.page.getByText('暂无文件').waitFor();
  await desk.files.cloud.control('POST', 'reset');
  await desk.mousepad.write(name, 'saved meanwhile');
  // Nobody looks at the file, so there is nothing to wait for.
  await wait(2000);
  expect(await desk.uploads()).toBe(0);
  await desk.showUploads();
  await desk.page.getByText('暂无任务').waitFor();

  await desk.signOut();
  await desk.signIn();
  await desk.arrives(file, 'saved meanwhile');
});

test.skipIf(!hasMousepad)(
  'a document is saved where it lies now, though it was opened from an old list',
  async () => {
    const name = '说明.txt';
    const { cloud } = desk.files;
    const file = await desk.files.find(name);
    const { pdir_key: main } = file;
    await rowOf(desk.page, name).waitFor();
    const folder = await cloud.call(harbelOrdiskClient.DiskDirCreate, {
      pdir_key: main,
      dir_name: '别处',
      file_exist_option: 2,
      create_type: 1,
    });
    // After each save the client lists the folder anew.
    await desk.faults({ match: { name: 'DiskDirFileInfoList' }, delayMs: 30_000 });
    await cloud.call(harbelOrdiskClient.DiskFileRename, { ...file, filename: '改名.txt' } as never);
    await cloud.call(harbelOrdiskClient.DiskDirFileBatchMove, {
      src_pdir_key: main,
      dst_pdir_key: folder.dir_key,
      dir_list: [],
      file_list: [file],
      file_exist_option: 2,
    });
    await desk.open(name);
    await desk.faults();
    await desk.mousepad.write('改名.txt', 'there');
    await expect.poll(async () => (await desk.files.tree())['别处/改名.txt']).toBe(sha1Of('there'));
  },
);

test.skipIf(!hasMousepad)(
  'what is saved before the answer to the rename of its document comes goes up without an alarm',
  async () => {
    const name = '旧名.txt';
    const { cloud } = desk.files;
    const { pdir_key: folder } = await desk.files.find('空文件.txt');
    await uploadFile(cloud, { folder, name, content: Buffer.from('old') });
    await openMainFolder(desk.page);
    const file = await desk.files.find(name);
    await desk.open(name);
    await desk.mousepad.show(name);
    await desk.faults({ match: { name: 'DiskFileRename' }, after: true, delayMs: 4000 });
    const { keyboard } = desk.page.page();
    await rowOf(desk.page, name).click(besideName);
    await keyboard.press('F2');
    await keyboard.type('改了');
    await keyboard.press('Enter');
    await until(async () => '改了.txt' in (await desk.files.tree()));
    await desk.mousepad.write(name, 'meanwhile');
    await desk.arrives(file, 'meanwhile');
    expect(await desk.page.getByText(/云端文件已变化|上传失败/).allTextContents()).toEqual([]);
  },
);

test.skipIf(!hasMousepad || !isInstalled('xclip'))(
  'a document that was saved a moment ago is downloaded, copied and cut as it is now',
  async () => {
    const name = '刚存.txt';
    const { cloud } = desk.files;
    const { pdir_key: folder } = await desk.files.find('空文件.txt');
    await uploadFile(cloud, { folder, name, content: Buffer.alloc(0) });
    await openMainFolder(desk.page);
    await desk.open(name);
    await desk.mousepad.show(name);
    await desk.faults({ match: { path: '/upload/' }, delayMs: 500 });
    const { keyboard } = desk.page.page();
    const edits = path.join(desk.machine.userData, 'edit');
    const copy = readdirSync(edits, { recursive: true, encoding: 'utf8' }).find(
      file => path.basename(file) === name,
    )!;
    const save = async (text: string) => {
      await desk.mousepad.write(name, text);
      await until(() => readFileSync(path.join(edits, copy), 'utf8') === text);
      await rowOf(desk.page, name).click(besideName);
    };

    await save('downloaded');
    await keyboard.press('Control+d');
    await desk.page.getByRole('dialog', { name: '下载到' }).waitFor();
    await keyboard.press('Enter');
    const downloaded = path.join(desk.machine.env.HOME!, 'Downloads', name);
    await until(() => existsSync(downloaded));
    expect(readFileSync(downloaded, 'utf8')).toBe('downloaded');

    await save('copied');
    await keyboard.press('Control+c');
    await rowOf(desk.page, '笔记').getByText('笔记', { exact: true }).click();
    await desk.page.getByRole('navigation', { name: '面包屑导航' }).getByText('笔记').waitFor();
    await keyboard.press('Control+v');
    await desk.page.getByText('已粘贴 1 项').waitFor();
    expect((await desk.files.tree())[`笔记/${name}`]).toBe(sha1Of('copied'));

    await openMainFolder(desk.page);
    await save('cut');
    await keyboard.press('Control+x');
    await desk.page.getByText('已剪切 1 项到剪贴板').waitFor();
    const type = 'x-special/gnome-copied-files';
    const asked = desk.machine.run('xclip', ['-selection', 'clipboard', '-t', type, '-o']);
    await asked.ended;
    const cut = fileURLToPath(asked.output.trim().split('\n')[1]!);
    expect(readFileSync(cut, 'utf8')).toBe('cut');
    rmSync(cut);
    await desk.page.getByText('已移动 1 个文件(夹)到本地').waitFor();
    expect(await desk.files.tree()).not.toHaveProperty(name);
  },
);

test.skipIf(!hasMousepad)('an open document is renamed and moved, and its saves follow it', async () => {
  const file = await desk.files.find(name);
  await desk.open(name);
  await desk.mousepad.write(name, 'here');
  await desk.arrives(file, 'here');
  await desk.faults({ match: { path: '/upload/' }, bytesPerSecond: 1 });
  await desk.mousepad.write(name, 'waits');
  await until(() => desk.page.getByText(`正在上传 ${name}`).count());

  const { keyboard } = desk.page.page();
  await rowOf(desk.page, name).click(besideName);
  await keyboard.press('F2');
  await keyboard.type('新名字');
  await keyboard.press('Enter');
  await rowOf(desk.page, '新名字.txt').waitFor();
  await desk.faults();
  await desk.arrives(file, 'waits');

  await desk.page.getByRole('toolbar').getByRole('button', { name: '更多' }).click();
  await desk.page.getByRole('menuitem', { name: '移动到' }).click();
  await desk.page.getByRole('dialog').getByRole('treeitem', { name: '笔记' }).click();
  await desk.page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await desk.page.getByText('已移动 1 项').waitFor();
  await desk.mousepad.write(name, 'elsewhere');
  const tree = await until(async () => {
    const found = await desk.files.tree();
    return found['笔记/新名字.txt'] === sha1Of('elsewhere') && found;
  });
  expect(Object.keys(tree).filter(path => path.includes('新名字') || path.endsWith(name))).toEqual([
    '笔记/新名字.txt',
  ]);
});
