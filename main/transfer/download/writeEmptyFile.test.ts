import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { HashThreads } from '../../../engine';
import { DestinationCleanups } from './DestinationCleanups';
import { DownloadTargets } from './DownloadTargets';
import { SavedFileCheck } from './SavedFileCheck';
import { writeEmptyFile } from './writeEmptyFile';

interface Case {
  when: string;
  before: Record<string, string>;
  allowOverwrite?: boolean;
  isResumed?: boolean;
  /** The name that the file gets; none when it fails. */
  gets?: string;
  after: Record<string, string>;
}

test.for<Case>([
  { when: 'nothing is there', before: {}, gets: 'a.txt', after: { 'a.txt': '' } },
  {
    when: 'another file is there',
    before: { 'a.txt': 'old' },
    gets: 'a(1).txt',
    after: { 'a.txt': 'old', 'a(1).txt': '' },
  },
  {
    when: 'an empty file is there, as after a crash',
    before: { 'a.txt': '' },
    gets: 'a.txt',
    after: { 'a.txt': '' },
  },
  {
    when: 'another file may be replaced',
    before: { 'a.txt': 'old' },
    allowOverwrite: true,
    gets: 'a.txt',
    after: { 'a.txt': '' },
  },
  {
    when: 'a download of this name can go on',
    before: { 'a.txt.hbdl': 'part' },
    gets: 'a(1).txt',
    after: { 'a.txt.hbdl': 'part', 'a(1).txt': '' },
  },
  {
    when: 'it was written before',
    before: { 'a.txt': '' },
    isResumed: true,
    gets: 'a.txt',
    after: { 'a.txt': '' },
  },
  {
    when: 'somebody has filled it since',
    before: { 'a.txt': 'new' },
    isResumed: true,
    gets: 'a(1).txt',
    after: { 'a.txt': 'new', 'a(1).txt': '' },
  },
])('an empty file when $when', async ({ before, allowOverwrite = false, isResumed = false, gets, after }) => {
  const directory = mkdtempSync(path.join(tmpdir(), 'harbel-empty-'));
  onTestFinished(() => rmSync(directory, { recursive: true }));
  for (const [name, text] of Object.entries(before)) writeFileSync(path.join(directory, name), text);
  const targets = new DownloadTargets({ recordsAt: () => [], cleanups: new DestinationCleanups() });
  const file = path.join(directory, 'a.txt');
  const wish = { directory, name: 'a.txt', allowOverwrite, resumePath: isResumed ? file : undefined };
  const written = targets.withEmptyTarget(wish, target =>
    writeEmptyFile(target, isResumed, new SavedFileCheck(new HashThreads())),
  );
  if (gets) expect(await written).toBe(path.join(directory, gets));
  else await expect(written).rejects.toThrow('目标文件大小与云端记录不符');
  const names = readdirSync(directory);
  expect(
    Object.fromEntries(names.map(name => [name, readFileSync(path.join(directory, name), 'utf8')])),
  ).toEqual(after);
});
