import { expect, onTestFinished, test } from 'vitest';
import { AppStorageDatabase } from '../../storage/AppStorageDatabase';
import { forgetDownloadTargets, openDownloadTargetJournal } from './openDownloadTargetJournal';
import type { DownloadTargetRecord } from './targetRecords';

const target: DownloadTargetRecord = {
  targetPath: '/d/a.bin',
  size: 5,
  blockSize: 2,
  sha: '',
  checkpointVersion: 'v',
};

function openStorage() {
  const storage = new AppStorageDatabase(':memory:');
  onTestFinished(() => storage.close());
  return storage;
}

test('a task finds its target again, and nobody else may claim it', () => {
  const storage = openStorage();
  const open = (taskId: string, uid = '7') => openDownloadTargetJournal({ uid, storage }, taskId, 'f')!;
  open('one').save(target);

  const one = open('one');
  expect(one.record).toEqual({ ...target, sourceFileId: 'f' });
  expect(one.isOwnedByAnother('/d/a.bin')).toBe(false);
  expect(open('one', '8').record).toBeUndefined();

  open('two').save(target);
  expect(one.isOwnedByAnother('/d/a.bin')).toBe(true);

  // The place that it moves away from is somebody else's by now.
  one.save({ ...target, targetPath: '/d/b.bin' });
  expect(open('two').isOwnedByAnother('/d/a.bin')).toBe(false);
  open('two').save({ ...target, targetPath: '/d/c.bin' });
  expect(open('three').isOwnedByAnother('/d/a.bin')).toBe(false);
  expect(open('three').isOwnedByAnother('/d/b.bin')).toBe(true);
});

test('a claim that somebody has removed is lost', () => {
  const storage = openStorage();
  const open = () => openDownloadTargetJournal({ uid: '7', storage }, 'one')!;
  const [pathKey] = watchKeys(storage, () => open().save(target)).filter(key => key.includes(':path:'));
  storage.remove(pathKey!);
  expect(open().isOwnedByAnother('/d/a.bin')).toBe(true);
});

test('nothing is kept of a forgotten task, and all of others', () => {
  const storage = openStorage();
  const save = (taskId: string, targetPath: string, uid = '7') =>
    openDownloadTargetJournal({ uid, storage }, taskId)!.save({ ...target, targetPath });
  save('gone', '/d/a.bin');
  save('overtaken', '/d/b.bin');
  const keys = () => storage.overview('-', 0).map(([key]) => key);
  save('newer', '/d/b.bin');
  save('gone', '/d/c.bin', '8');
  expect(keys()).toHaveLength(7);
  const left: string[] = [];
  forgetDownloadTargets({ uid: '7', storage }, ['gone', 'overtaken', 'unknown'], (_, { targetPath }) =>
    left.push(targetPath),
  );
  expect(left).toEqual(['/d/a.bin']);
  expect(keys()).toHaveLength(4);
  const open = (taskId: string, uid = '7') => openDownloadTargetJournal({ uid, storage }, taskId)!;
  expect(open('newer').isOwnedByAnother('/d/b.bin')).toBe(false);
  expect(open('gone', '8').record).toBeDefined();
});

test('another source is refused, an unknown one is not', () => {
  const storage = openStorage();
  const open = (source?: string) => openDownloadTargetJournal({ uid: '7', storage }, 'one', source);
  open('A')!.save(target);
  expect(() => open('B')).toThrow('Download task source changed');
  expect(open()!.record).toMatchObject(target);
});

test('without an account there is no journal', () => {
  expect(openDownloadTargetJournal({ uid: undefined, storage: openStorage() }, 'one')).toBeUndefined();
  expect(openDownloadTargetJournal({ uid: '7', storage: null }, 'one')).toBeUndefined();
});

const archive = {
  kind: 'archive',
  files: ['a', null, null],
  directory: '.harbel-download-checkpoint-aB3dE6',
  directoryIdentity: '0:1:2',
};

test.for<[what: string, isValid: boolean, change: object]>([
  ['as it was saved', true, {}],
  ['with a relative path', false, { targetPath: 'a.bin' }],
  ['with a negative size', false, { size: -1 }],
  ['without a block size', false, { blockSize: 0 }],
  ['without a SHA-1', false, { sha: undefined }],
  ['publishing nothing', true, { checkpointWork: { kind: 'publish', files: [null, null, null] } }],
  ['publishing two files', false, { checkpointWork: { kind: 'publish', files: [null, null] } }],
  ['archiving', true, { checkpointWork: archive }],
  [
    'archiving into a short name',
    false,
    { checkpointWork: { ...archive, directory: archive.directory.slice(0, -1) } },
  ],
  [
    'archiving into a long name',
    false,
    { checkpointWork: { ...archive, directory: `${archive.directory}7` } },
  ],
  [
    'archiving a copy that is published',
    false,
    { checkpointWork: { ...archive, publishedStamp: 'p', copyIdentity: 'c' } },
  ],
])('a record %s is taken: %s', ([, isValid, change]) => {
  const storage = openStorage();
  const open = () => openDownloadTargetJournal({ uid: '7', storage }, 'one');
  open()!.save({ ...target, ...change } as DownloadTargetRecord);
  if (isValid) expect(open()!.record).toMatchObject(target);
  else expect(open).toThrow('Invalid saved download target');
});

function watchKeys(storage: AppStorageDatabase, work: () => void): string[] {
  const keys: string[] = [];
  const write = storage.writeBatch.bind(storage);
  storage.writeBatch = changes => {
    keys.push(...changes.map(([key]) => key));
    write(changes);
  };
  work();
  return keys;
}
