import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { DownloadRecord } from './DownloadRecord';
import { fullFileStamp } from './fileMarks';
import { ReplacedOriginals } from './ReplacedOriginals';

test.for([
  { when: 'nobody has touched the new file', touch: undefined, text: 'old', keeps: false },
  { when: 'somebody has written to the new file', touch: 'mine', text: 'mine', keeps: true },
])('a cancelled overwrite when $when', async ({ touch, text, keeps }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-originals-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const targetPath = path.join(folder, 'a.txt');
  const recoveryPath = path.join(folder, 'kept', 'a.txt');
  mkdirSync(path.dirname(recoveryPath));
  writeFileSync(recoveryPath, 'old');
  writeFileSync(targetPath, 'new');
  const placedFile = lstatSync(targetPath, { bigint: true });
  if (touch) writeFileSync(targetPath, touch);

  const originals = new ReplacedOriginals(kept => rm(path.dirname(kept), { recursive: true }));
  await originals.undo({ targetPath, recoveryPath, placedFile } as Partial<DownloadRecord> as DownloadRecord);
  expect(readFileSync(targetPath, 'utf8')).toBe(text);
  expect(readdirSync(folder)).toEqual(keeps ? ['a.txt', 'kept'] : ['a.txt']);
});

test('an original that an earlier run has replaced is found again', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-originals-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [other, original] = ['1', '2'].map(number => {
    const file = path.join(folder, `.harbel-download-recovery-${number}`, 'a.txt');
    mkdirSync(path.dirname(file));
    writeFileSync(file, 'old');
    return file;
  });
  const record = {
    targetPath: path.join(folder, 'a.txt'),
    originalStamp: fullFileStamp(lstatSync(original!, { bigint: true })),
  } as Partial<DownloadRecord> as DownloadRecord;
  const originals = new ReplacedOriginals(kept => rm(path.dirname(kept), { recursive: true }));
  await originals.find(record);
  await originals.drop(record);
  expect([other, original].map(file => existsSync(file!))).toEqual([true, false]);
});
