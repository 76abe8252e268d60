import { expect, test } from 'vitest';
import { RequestProtocolError } from '../../foundation/errors';
import { type FolderReader, findCloudFile } from './findCloudFile';

const top = { mainDirKey: 'main', rootDirKey: 'root' };
const place = { pdirKey: 'docs', ppdirKey: 'main', fileId: 'f', fileName: 'a.txt' };
const file = { key: 'f', parentKey: 'docs', name: 'a.txt', isDir: false, size: 1, modifyTime: 1 };
const path = [
  { key: 'main', name: 'Harbel' },
  { key: 'docs', name: '文档' },
];
const refuse = (ret: number) => () => {
  throw new RequestProtocolError({ ret, protocol: '', cmdName: '', cmd: 0 });
};

type Case = [what: string, expected: boolean | 'unknown', place?: object, file?: object, reader?: object];

test.each<Case>([
  ['lies where it was', true],
  ['was renamed', false, {}, { name: 'b.txt' }],
  ['is gone', false, {}, { key: 'other' }],
  ['lies in a folder that was moved', false, { ppdirKey: 'elsewhere' }],
  ['lay in a folder that is gone', false, {}, {}, { getBreadcrumb: refuse(1019) }],
  ['can not be looked for', 'unknown', {}, {}, { getBreadcrumb: refuse(1000) }],
  ['lies in the main folder', true, { pdirKey: 'main' }, { parentKey: 'main' }],
  ['shows up in the main folder and lies in the root', true, { pdirKey: 'main' }, { parentKey: 'root' }],
  ['was in the root, but the main folder claims it', 'unknown', { pdirKey: 'root' }, { parentKey: 'main' }],
  [
    'is in the main folder, which can not be gone',
    'unknown',
    { pdirKey: 'main' },
    {},
    { listDirPage: refuse(1019) },
  ],
])('a file that %s: %s', async (_, expected, place_ = {}, file_ = {}, reader_ = {}) => {
  const reader = {
    getBreadcrumb: async () => path,
    listDirPage: async () => ({
      items: [{ ...file, ...file_ }],
      hasMore: false,
      nextVersion: '',
      overflow: false,
    }),
    ...reader_,
  } as FolderReader;
  const found = findCloudFile(reader, { ...place, ...place_ }, top);
  if (expected === 'unknown') await expect(found).rejects.toThrow('无法核对本地编辑回传目标');
  else expect((await found) !== undefined).toBe(expected);
});

test('a file is gone where a list without it begins anew behind an end that nobody tells', async () => {
  const listDirPage = async () => ({
    items: [{ ...file, key: 'other' }],
    hasMore: true,
    nextVersion: '1',
    overflow: false,
    isEndUntold: true,
  });
  expect(await findCloudFile({ getBreadcrumb: async () => path, listDirPage }, place, top)).toBeUndefined();
});

test('a file in the root is found where that is the main folder, too', async () => {
  const inRoot = { ...file, parentKey: 'root' };
  const listDirPage = async () => ({ items: [inRoot], hasMore: false, nextVersion: '', overflow: false });
  const reader = { getBreadcrumb: async () => path, listDirPage };
  const only = { mainDirKey: 'root', rootDirKey: 'root' };
  expect(await findCloudFile(reader, { ...place, pdirKey: 'root' }, only)).toBe(inRoot);
});
