import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { EditFolderMarks } from './EditFolderMarks';
import { isPlainFileName, isSafeBaseName } from './editNames';
import { isGenuineEditFolder, resolveEditFile } from './editPaths';

const account = 'ab'.repeat(32);
const uuid = randomUUID();

test.for([
  { name: '报告.docx', safe: true, linux: true, windows: true },
  { name: 'a:b', safe: true, linux: true, windows: false },
  { name: 'report.', safe: true, linux: true, windows: false },
  { name: 'LPT1 .doc', safe: true, linux: true, windows: false },
  { name: 'console.txt', safe: true, linux: true, windows: true },
  { name: '..', safe: false, linux: false, windows: false },
  { name: '../a', safe: false, linux: false, windows: false },
  { name: 'a\\b', safe: false, linux: false, windows: false },
  { name: 'a\0', safe: false, linux: false, windows: false },
  { name: '', safe: false, linux: false, windows: false },
])('$name as the name of a file', ({ name, safe, linux, windows }) => {
  const answers = [isSafeBaseName(name), isPlainFileName(name, false), isPlainFileName(name, true)];
  expect(answers).toEqual([safe, linux, windows]);
});

/** Puts a link in the place of a file or folder, which goes elsewhere. */
function replaceByLink(place: string): void {
  renameSync(place, `${place}-moved`);
  symlinkSync(`${place}-moved`, place);
}

test.for<{
  when: string;
  change?(at: { root: string; folder: string; file: string }): void;
  name?: string;
  found?: true;
}>([
  { when: 'all is as it was made', found: true },
  { when: 'the file is a link', change: ({ file }) => replaceByLink(file) },
  { when: 'its folder is a link', change: ({ folder }) => replaceByLink(folder) },
  { when: "the account's folder is a link", change: ({ root }) => replaceByLink(root) },
  { when: 'the folder of all accounts is a link', change: ({ root }) => replaceByLink(path.dirname(root)) },
  { when: 'the name leads to another file', name: `../${uuid}/a.txt` },
  {
    when: 'the user has moved all data',
    found: true,
    change: ({ root }) => replaceByLink(path.resolve(root, '../..')),
  },
])('a work file is found or not when $when', ({ change, name = 'a.txt', found = false }) => {
  const base = mkdtempSync(path.join(tmpdir(), 'guards-'));
  onTestFinished(() => rmSync(base, { recursive: true }));
  const root = path.join(base, 'data', 'edit', account);
  const folder = path.join(root, uuid);
  const file = path.join(folder, 'a.txt');
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, '');
  change?.({ root, folder, file });
  expect(resolveEditFile(root, uuid, name)).toBe(found ? file : undefined);
  if (found) expect(isGenuineEditFolder(root)).toBe(true);
});

test('a folder stays while somebody works in it, and for good once a page has had its path', () => {
  const marks = new EditFolderMarks();
  const root = path.join('/data/edit', account);
  const isProtected = (name: string = uuid) => marks.isProtectedEditFolder(root, name);
  const releases = [1, 2].map(() => marks.markEditFolderInUse(path.join(root, uuid)));
  releases[0]!();
  releases[0]!();
  expect(isProtected()).toBe(true);
  releases[1]!();
  expect(isProtected()).toBe(false);

  marks.rememberEditPath(path.join(root, 'not-a-copy', 'a.txt'));
  marks.rememberEditPath(path.join('/data/other', account, uuid, 'a.txt'));
  expect([isProtected(), isProtected('not-a-copy')]).toEqual([false, false]);
  marks.rememberEditPath(path.join('/DATA/Edit', account, uuid, 'a.txt'));
  expect(isProtected()).toBe(true);
});
