import { hash } from 'node:crypto';
import { copyFileSync, existsSync, mkdtempSync, type NoParamCallback, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { uploadFile } from './client/uploadFile';
import { Store } from './store/Store';
import { startTestCloud } from './testCloud';

/** The files that the disk surely has. */
const flushed = vi.hoisted(() => new Set<number>());
vi.mock('node:fs', async load => {
  const fs = await load<typeof import('node:fs')>();
  return {
    ...fs,
    fsync(file: number, done: NoParamCallback) {
      flushed.add(fs.fstatSync(file).ino);
      fs.fsync(file, done);
    },
  };
});

test('a replaced content goes only when neither its file nor the new content can get lost any more', async () => {
  const cloud = await startTestCloud();
  const user = await cloud.user();
  const put = (text: string) =>
    uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from(text), replaces: true });
  const placeOf = (text: string) => {
    const sha = hash('sha1', text);
    return path.join(cloud.folder, 'blobs', sha.slice(0, 2), sha);
  };
  const isFlushed = (text: string) => flushed.has(statSync(placeOf(text)).ino);
  await put('old');
  await put('new');
  expect(isFlushed('new')).toBe(true);
  await uploadFile(user, { folder: user.main, name: 'b.txt', content: Buffer.from('shared') });
  expect(isFlushed('shared')).toBe(false);
  const { file_id } = await put('shared');
  expect(isFlushed('shared')).toBe(true);
  await expect.poll(() => ['old', 'new'].some(text => existsSync(placeOf(text)))).toBe(false);
  // What else was written may be gone.
  const left = mkdtempSync(path.join(tmpdir(), 'harbel-cloud-'));
  copyFileSync(path.join(cloud.folder, 'cloud.db'), path.join(left, 'cloud.db'));
  const after = new Store(left);
  expect(after.nodes.get(file_id)?.sha).toBe(hash('sha1', 'shared'));
  after.close();
  cloud.stop();
  rmSync(left, { recursive: true });
});
