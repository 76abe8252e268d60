import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { expandLocalPath } from './expandLocalPath';

const nowhere = '/no/such/folder';

test('a folder becomes its files and folders, and says what cannot be uploaded', async () => {
  const root = path.join(mkdtempSync(path.join(tmpdir(), 'expand-')), '照片');
  mkdirSync(path.join(root, '2024/spring'), { recursive: true });
  mkdirSync(path.join(root, 'b'));
  writeFileSync(path.join(root, '2024/spring/a.jpg'), 'abc');
  writeFileSync(path.join(root, 'Thumbs.DB'), '');
  symlinkSync(path.join(root, '2024/spring/a.jpg'), path.join(root, 'b/linked.jpg'));
  symlinkSync('nowhere', path.join(root, 'dangling'));
  symlinkSync('itself', path.join(root, 'itself'));
  symlinkSync('2024', path.join(root, 'folder-link'));
  writeFileSync(Buffer.concat([Buffer.from(`${root}/`), Buffer.from([0xd6, 0xd0])]), '');

  const { files, dirs, entryErrors } = await expandLocalPath(root, nowhere);
  expect(dirs).toEqual(['照片', '照片/2024', '照片/b', '照片/2024/spring']);
  expect(files.map(({ relativePath, size }) => [relativePath, size])).toEqual([
    ['照片/b/linked.jpg', 3],
    ['照片/2024/spring/a.jpg', 3],
  ]);
  expect(entryErrors?.map(({ relativePath, errorMessage }) => [relativePath, errorMessage])).toEqual([
    ['照片/dangling', '文件不存在或快捷方式/软链接已失效'],
    ['照片/folder-link', '文件夹链接未自动上传，可点击重试上传其内容'],
    ['照片/itself', '符号链接存在循环引用，无法上传'],
    ['照片/\uFFFD\uFFFD', '文件名的编码无法识别，请重命名后重试'],
  ]);
  expect(await expandLocalPath(path.join(root, 'b/linked.jpg'), nowhere)).toMatchObject({
    isDirectory: false,
    fileSize: 3,
  });
});

test("the client's own folder is never uploaded, but single files of it are", async () => {
  const home = mkdtempSync(path.join(tmpdir(), 'expand-'));
  const own = path.join(home, 'config/client');
  mkdirSync(path.join(own, 'auth'), { recursive: true });
  writeFileSync(path.join(own, 'auth/secret'), 'abc');
  writeFileSync(path.join(home, 'config/other'), '');
  symlinkSync(own, path.join(home, 'link'));
  symlinkSync(path.join(own, 'auth/secret'), path.join(home, 'config/secret'));

  const { files, dirs, entryErrors } = await expandLocalPath(path.join(home, 'config'), own);
  expect(files.map(({ relativePath }) => relativePath)).toEqual(['config/other']);
  expect(dirs).toEqual(['config']);
  expect(entryErrors).toMatchObject([
    { absolutePath: own },
    { absolutePath: path.join(home, 'config/secret'), isFolderLink: true },
  ]);
  for (const folder of [own, path.join(own, 'auth'), path.join(home, 'link')])
    await expect(expandLocalPath(folder, own)).rejects.toThrow('Harbel 自己的数据文件夹不会上传');
  expect(await expandLocalPath(path.join(own, 'auth/secret'), own)).toMatchObject({ fileSize: 3 });
});
