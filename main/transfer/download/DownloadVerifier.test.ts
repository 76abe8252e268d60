import { hash, randomBytes } from 'node:crypto';
import {
  appendFileSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { HashThreads } from '../../../engine';
import { Monitor } from '../../monitor/Monitor';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import { checkpointPaths } from './checkpointFiles';
import type { DownloadRecord } from './DownloadRecord';
import { DownloadVerifier } from './DownloadVerifier';
import { ReplacedOriginals } from './ReplacedOriginals';
import { quarantineName } from './removeMismatchedOutput';
import { SavedFileCheck } from './SavedFileCheck';

const content = randomBytes(100_000);
/**
 * As long as `content`, so the size can't give it away and only the hash can.
 */
const wrong = randomBytes(100_000);
const name = 'a.bin';
const contentSha1 = hash('sha1', content);
/**
 * No file written by the test has this version, so the SHA-1 remembered with it must not be
 * believed.
 */
const writtenBefore = { dev: 1n, ino: 1n, size: 100_000n, mtimeNs: 1n, ctimeNs: 1n, birthtimeNs: 1n };
const threads = new HashThreads();
afterAll(() => threads.end());

interface Place {
  folder: string;
  target: string;
  /** Where the engine keeps the file that it has replaced. */
  kept: string;
}

interface Case {
  when: string;
  written?: Buffer;
  /** What else there is. */
  before?(place: Place): void;
  /** What somebody does while the file is being read. */
  meanwhile?(place: Place): void;
  record?: Partial<DownloadRecord>;
  info?: Partial<DownloadRecord['createParams']['downloadInfo']>;
  /** A `ret` of 0 is a success. */
  ret: number;
  msg?: string | ((place: Place) => string);
  /** What is left in the folder, by name. */
  leaves: Record<string, Buffer | 'mine'>;
}

const guarded: Partial<DownloadRecord> = { guardedOverwrite: true };
/**
 * Plays the engine's part: the replaced file lies in a folder of its own beside the target, with
 * the text `mine` to know it by.
 */
const keepOriginal = ({ kept }: Place) => {
  mkdirSync(path.dirname(kept));
  writeFileSync(kept, 'mine');
};
const keptName = path.join('.harbel-download-recovery-1', name);

// As the cases show, -10001 is wrong content, -10002 a wrong size, -10003 a file that changed
// meanwhile or can't be judged, and -10004 a missing one. A wrong file is removed only if this
// download wrote it and nobody has touched it since; one that was there before stays.
test.for<Case>([
  { when: 'it is what the cloud has', ret: 0, leaves: { [name]: content } },
  {
    when: 'its content is wrong',
    written: wrong,
    // The checkpoint files have to go together with the wrong file, or `leaves` wouldn't be empty.
    before: ({ folder }) => checkpointPaths(folder, name).forEach(file => void writeFileSync(file, '')),
    ret: -10001,
    msg: '下载文件校验失败。目标文件 SHA-1 与云端记录不符',
    leaves: {},
  },
  {
    when: 'somebody has written to it since it was right',
    written: wrong,
    record: { readBack: { sha1: contentSha1, version: writtenBefore } },
    ret: -10001,
    leaves: {},
  },
  { when: 'it is too short', written: content.subarray(1), ret: -10002, leaves: {} },
  {
    when: 'somebody writes to it meanwhile',
    written: wrong,
    // The file now holds somebody else's bytes, so it has to stay although its hash was wrong.
    meanwhile: ({ target }) => appendFileSync(target, 'more'),
    ret: -10003,
    leaves: { [name]: Buffer.concat([wrong, Buffer.from('more')]) },
  },
  {
    when: 'somebody puts another file in its place meanwhile',
    written: wrong,
    // The rename puts a different file under the same path, which must not be deleted in place of
    // the one that was hashed.
    meanwhile: ({ target }) => {
      writeFileSync(`${target}.new`, 'mine');
      renameSync(`${target}.new`, target);
    },
    ret: -10003,
    leaves: { [name]: 'mine' },
  },
  { when: 'it is gone', before: ({ target }) => rmSync(target), ret: -10004, leaves: {} },
  {
    when: 'the cloud knows neither size nor SHA-1',
    info: { fileSize: 0, fileSha1: '' },
    ret: 0,
    leaves: { [name]: content },
  },
  {
    when: 'it has replaced a file',
    before: keepOriginal,
    record: guarded,
    ret: 0,
    leaves: { [name]: content },
  },
  {
    when: 'it has replaced a file, and is wrong',
    written: wrong,
    before: keepOriginal,
    record: guarded,
    ret: -10001,
    leaves: { [name]: 'mine' },
  },
  {
    when: 'it has replaced a file, is wrong, and somebody writes to it',
    written: wrong,
    before: keepOriginal,
    meanwhile: ({ target }) => writeFileSync(target, 'mine'),
    record: guarded,
    ret: -10003,
    // The original can't go back to a target that somebody has changed, so the message has to say
    // where it is.
    msg: ({ kept }) => `下载文件校验失败。校验期间目标文件已变更。原文件已保留在 ${kept}`,
    leaves: { [name]: 'mine', [keptName]: 'mine' },
  },
  {
    when: 'it was there before, and is wrong',
    written: wrong,
    record: { reconcileExisting: true },
    ret: -10001,
    leaves: { [name]: wrong },
  },
  {
    when: 'it was there before, and nobody knows what it should be',
    record: { reconcileExisting: true },
    info: { fileSha1: '' },
    ret: -10003,
    msg: '下载文件校验失败。原下载目标已存在，无法确认文件内容',
    leaves: { [name]: content },
  },
  {
    when: 'the engine was ended before it could tidy up',
    // The first checkpoint path becomes a hard link to the target, one file with two names, and
    // the others are empty. All of them must go without harm to the target.
    before: ({ folder, target }) => {
      const [data, ...others] = checkpointPaths(folder, name);
      linkSync(target, data!);
      for (const file of others) writeFileSync(file, '');
    },
    record: { reconcileExisting: true },
    ret: 0,
    leaves: { [name]: content },
  },
])('a file is checked when $when', async ({ written = content, before, meanwhile, info, ret, ...given }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-verify-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const place = { folder, target: path.join(folder, name), kept: path.join(folder, keptName) };
  writeFileSync(place.target, written);
  // Comes after the write, because some cases remove or link the target.
  before?.(place);

  // The outcome arrives through `finish` and not through the promise of `verify`; if `finish` were
  // never called, the test would time out.
  const event = await new Promise<TransferEngineEvent>(resolve => {
    const hashThreads: Pick<HashThreads, 'hashFile' | 'readBack'> = {
      readBack: file => threads.readBack(file),
      async hashFile(file, options) {
        const hash = await threads.hashFile(file, options);
        // The real hash is done but the verifier doesn't have it yet, so the change falls at the
        // same point in every run.
        meanwhile?.(place);
        return hash;
      },
    };
    const verifier = new DownloadVerifier({
      hashThreads,
      fileCheck: new SavedFileCheck(hashThreads),
      originals: new ReplacedOriginals(kept => rm(path.dirname(kept), { recursive: true })),
      monitor: new Monitor(),
      stopNativeTask: () => {},
      finish: (_, event) => resolve(event),
    });
    // The SHA-1 is given in capitals, so the good cases also prove that the comparison ignores
    // case.
    const downloadInfo = {
      filename: name,
      fileSize: content.length,
      fileSha1: contentSha1.toUpperCase(),
      ...info,
    };
    // The case's own fields come last and win over the defaults. Only a guarded overwrite gets a
    // `recoveryPath`.
    void verifier.verify({
      fileId: 'one',
      uin: 7,
      targetPath: place.target,
      createParams: { savePath: folder, downloadInfo },
      recoveryPath: given.record?.guardedOverwrite ? place.kept : undefined,
      ...given.record,
    } as DownloadRecord);
  });

  expect(event.type === 'fail' ? event.error.ret : 0).toBe(ret);
  const msg = typeof given.msg === 'function' ? given.msg(place) : given.msg;
  if (msg) expect(event).toMatchObject({ error: { msg } });
  // Looks into subfolders, too, for the kept original. Only files are compared, so an empty folder
  // left behind goes unnoticed.
  const left = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => path.join(entry.parentPath, entry.name));
  // `Buffer.from` turns `mine` into bytes, so that both sides hold buffers.
  expect(Object.fromEntries(left.map(file => [path.relative(folder, file), readFileSync(file)]))).toEqual(
    Object.fromEntries(Object.entries(given.leaves).map(([file, bytes]) => [file, Buffer.from(bytes)])),
  );
});

test('a wrong file that stays gets a name that tells so and fits', () => {
  const long = `${'长'.repeat(80)}.txt`;
  // The second name has 1 + 240 + 4 = 245 bytes and would fit as it is, but not with the mark
  // added. It also begins with a dot, which the new name drops.
  const [short, cut] = [`/d/${name}`, `/d/.${long}`].map(file => path.basename(quarantineName(file)));
  expect(short).toMatch(/^a\.校验失败-\d{14}-[0-9a-f]{16}\.bin$/);
  expect(cut).toMatch(/^长+\.校验失败-\d{14}-[0-9a-f]{16}\.txt$/);
  expect(Buffer.byteLength(cut!)).toBeLessThanOrEqual(255);
  // Mark and ending take 49 bytes, which leaves 206: 68 characters of 3 bytes, 253 in all. A lower
  // figure would mean that more was cut than needed.
  expect(Buffer.byteLength(cut!)).toBeGreaterThan(252);
});
