import { hash } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdtempSync,
  type NoParamCallback,
  readFileSync,
  rmSync,
  statSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { UploadClient, uploadFile } from './client/uploadFile';
import { Store } from './store/Store';
import { startTestCloud } from './testCloud';

/** The files that the disk surely has. */
const flushed = vi.hoisted(() => new Set<number>());
/** What others do before the next file is there. */
const disk = vi.hoisted(() => ({ meanwhile: async (): Promise<unknown> => undefined }));
vi.mock('node:fs', async load => {
  const fs = await load<typeof import('node:fs')>();
  return {
    ...fs,
    fsync(file: number, done: NoParamCallback) {
      flushed.add(fs.fstatSync(file).ino);
      void disk.meanwhile().then(() => fs.fsync(file, done));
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

test('a content that was found right stays so while it gets onto the disk, whatever else is sent for it', async () => {
  const cloud = await startTestCloud();
  const user = await cloud.user();
  const [right, wrong] = [Buffer.from('right'), Buffer.from('wrong')];
  await uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from('old') });
  const begin = async (filename: string, file_exist_option: 1 | 2) => {
    const { check_key } = await user.call(harbelOrdiskClient.DiskFileUpload, {
      pdir_key: user.main,
      filename,
      file_sha: hash('sha1', right),
      file_md5: '',
      file_size: right.length,
      file_exist_option,
    });
    const upload = new UploadClient(user, check_key!);
    const { channels } = await upload.open(right, right.length);
    return { upload, channel: channels![0]! };
  };
  const [first, second] = [await begin('a.txt', 1), await begin('b.txt', 2)];
  await first.upload.send(0, first.channel, right);
  disk.meanwhile = () => second.upload.send(0, second.channel, wrong);
  await first.upload.commit();
  disk.meanwhile = async () => undefined;
  const sha = hash('sha1', right);
  expect(readFileSync(path.join(cloud.folder, 'blobs', sha.slice(0, 2), sha), 'utf8')).toBe('right');
  cloud.stop();
});
