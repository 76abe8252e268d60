/*
 * Checks which name a download gets in a real temporary folder, and when it may go on with the
 * target it had. `makeTargets` fills the folder and builds a `DownloadTargets` over a plain array
 * of records; its `resolve` fills in a default wish for `report.pdf`, which each test changes
 * where it matters. The last tests look at how names are cleaned and cut.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { DestinationCleanups } from './DestinationCleanups';
import type { DownloadRecord } from './DownloadRecord';
import { DownloadTargets, type TargetSearch } from './DownloadTargets';
import { sanitizeFileName } from './localFileName';

const owner = { fileId: '{"taskId":"a"}', uin: 1 };
const other = { fileId: '{"taskId":"b"}', uin: 1 };
const sha = 'a'.repeat(40);

/** A folder with files (names that end with "/" are folders) and tasks that have a target there. */
function makeTargets(files: string[], tasks: (Partial<DownloadRecord> & { name: string })[] = []) {
  // The folder has to be a real path: a resumed target's folder is resolved with `realpathSync`
  // and compared with it, and the system's temporary folder may be reached through a link.
  const directory = realpathSync(mkdtempSync(path.join(tmpdir(), 'targets-')));
  onTestFinished(() => rmSync(directory, { recursive: true }));
  for (const file of files) {
    if (file.endsWith('/')) mkdirSync(path.join(directory, file));
    else writeFileSync(path.join(directory, file), 'mine');
  }
  const downloadInfo = { fileSha1: sha };
  // The cast allows records with only the fields that these tests need. The SHA-1 is among them
  // because a previous target without one is not looked at.
  const records = tasks.map(
    ({ name, ...task }) =>
      ({ createParams: { downloadInfo }, targetPath: path.join(directory, name), ...task }) as DownloadRecord,
  );
  const cleanups = new DestinationCleanups();
  // Filters the live array on each call, so a test can end a task by taking its record out.
  const recordsAt = (targetPath: string) => records.filter(record => record.targetPath === targetPath);
  const targets = new DownloadTargets({ recordsAt, cleanups });
  const resolve = (wish: Partial<TargetSearch>) =>
    targets.resolveTarget({ directory, name: 'report.pdf', allowOverwrite: false, owner, ...wish });
  return { directory, cleanups, records, resolve };
}

// A taken name is numbered from 1 upwards, before the last ending only. A checkpoint file alone is
// enough to make a name taken, and `allowOverwrite` accepts a file but not a folder.
test.for([
  { when: 'the folder is empty', files: [], gets: 'report.pdf' },
  { when: 'a file has the name', files: ['report.pdf'], gets: 'report(1).pdf' },
  { when: 'the first number is taken, too', files: ['report.pdf', 'report(1).pdf'], gets: 'report(2).pdf' },
  { when: 'a folder has the name', files: ['report.pdf/'], gets: 'report(1).pdf' },
  { when: 'another download has begun there', files: ['report.pdf.hbdl'], gets: 'report(1).pdf' },
  { when: 'the file may be replaced', files: ['report.pdf'], allowOverwrite: true, gets: 'report.pdf' },
  { when: 'a folder is in the way', files: ['report.pdf/'], allowOverwrite: true, gets: 'report(1).pdf' },
  { when: 'the name has two endings', files: ['a.tar.gz'], name: 'a.tar.gz', gets: 'a.tar(1).gz' },
  { when: 'the name begins with its only dot', files: ['.profile'], name: '.profile', gets: '.profile(1)' },
])('a download is called $gets when $when', ({ files, gets, when: _, ...wish }) => {
  expect(makeTargets(files).resolve(wish).filename).toBe(gets);
});

test('two tasks never get one target', () => {
  const { resolve } = makeTargets([], [{ name: 'report.pdf', ...other }]);
  expect(resolve({}).filename).toBe('report(1).pdf');
});

test('a name is free again once the engine has let go of its files', async () => {
  const { cleanups, records, resolve } = makeTargets([], [{ name: 'report.pdf', ...other }]);
  let confirm = (_isStopped: boolean) => {};
  const stopped = new Promise<boolean>(resolve => {
    confirm = resolve;
  });
  // With the record gone, only the tracked cleanup still holds the name.
  const [record] = records.splice(0);
  const ready = cleanups.track(record!, stopped, undefined);
  expect(resolve({}).filename).toBe('report(1).pdf');
  // The cleanup is asked about again only after `ready` has settled; before that the name would
  // still be refused.
  confirm(true);
  expect(await ready).toBe(true);
  expect(resolve({}).filename).toBe('report.pdf');
});

// Without a `previous` record the resumed file and its checkpoint are taken as the task's own.
// When the checkpoint version has changed, a new name is made from the wished `report.pdf` and not
// from `old.pdf`, and numbering begins at 1 even though `report.pdf` is free.
test.for([
  { when: 'its own file is there', files: ['old.pdf'], gets: { filename: 'old.pdf', reuseTarget: true } },
  {
    when: 'its checkpoint is there',
    files: ['old.pdf.hbdl'],
    gets: { filename: 'old.pdf', keepCheckpoint: true },
  },
  {
    when: 'the checkpoint belongs to other content',
    files: ['old.pdf.hbdl'],
    checkpointVersionChanged: true,
    gets: { filename: 'report(1).pdf', isolateKey: true },
  },
])('a download goes on when $when', ({ files, gets, when: _, ...wish }) => {
  const { directory, resolve } = makeTargets(files);
  expect(resolve({ ...wish, resumePath: path.join(directory, 'old.pdf') })).toMatchObject(gets);
});

test('the target of a paused task is kept when the file has changed in the cloud', () => {
  const { records, resolve } = makeTargets(
    ['report.pdf.hbdl'],
    [{ name: 'report.pdf', ...owner, paused: true, keepCheckpoint: true }],
  );
  // The record has the same owner as the wish, so it doesn't occupy the target. As it is paused
  // and the source differs, the name stays and only the checkpoint is given up.
  const [previous] = records;
  const resumePath = previous!.targetPath;
  expect(resolve({ previous, sameSource: false, resumePath })).toMatchObject({
    filename: 'report.pdf',
    resetCheckpoint: true,
  });
});

test('no target is taken from others, nor in another folder', () => {
  const { directory, resolve } = makeTargets(['elsewhere/'], [{ name: 'taken.pdf', ...other }]);
  // Returns a function, since `toThrow` has to make the call itself. The path is checked before
  // the owner, so a wrong folder is reported as a bad path; a folder that doesn't exist can't be
  // resolved and counts as wrong.
  const resume = (name: string) => () => resolve({ resumePath: path.join(directory, name) });
  expect(resume('taken.pdf')).toThrow('原下载目标已被占用，无法续传');
  expect(resume('elsewhere/a.pdf')).toThrow('原下载目标路径无效');
  expect(resume('missing/a.pdf')).toThrow('原下载目标路径无效');
});

// Linux gives up only the slash and the NUL here. Windows also loses `:`, `?` and dots or spaces
// at the end, and its device names get an underscore, even with an ending or a superscript digit;
// `console` merely begins like one.
test.for([
  { name: 'a/b\0c.txt', linux: 'a_b_c.txt', win32: 'a_b_c.txt' },
  { name: 'a:b?.txt. .', linux: 'a:b?.txt. .', win32: 'a_b_.txt' },
  { name: 'aux.txt', linux: 'aux.txt', win32: '_aux.txt' },
  { name: 'com¹', linux: 'com¹', win32: '_com¹' },
  { name: 'console.log', linux: 'console.log', win32: 'console.log' },
])('$name can be a name', ({ name, linux, win32 }) => {
  expect([sanitizeFileName(name, 'linux'), sanitizeFileName(name, 'win32')]).toEqual([linux, win32]);
});

test('a long name is cut so that its checkpoint and its number fit, and keeps its ending', () => {
  const name = `${'文'.repeat(100)}.pdf`;
  const { directory, resolve } = makeTargets([]);
  const first = resolve({ name });
  // 80 characters of 3 bytes and the ending make 244 bytes, or 253 with the 9 of `v1.hbmeta`. One
  // more character would make 256, above the 255 that common file systems allow.
  expect(first.filename).toBe(`${'文'.repeat(80)}.pdf`);
  writeFileSync(path.join(directory, `${first.filename}v1.hbmeta`), '');
  const second = resolve({ name }).filename;
  // `(1)` takes 3 bytes, just the room of the one character that is dropped.
  expect(second).toBe(`${'文'.repeat(79)}(1).pdf`);
  // A resumed name is refused if cleaning would change it, so a name given out here must come
  // through unchanged.
  expect(sanitizeFileName(second)).toBe(second);
  expect(() => sanitizeFileName('..')).toThrow('文件名无效');
});
