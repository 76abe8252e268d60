import { expect, test } from 'vitest';
import type { Loose } from '../../../common/wire/command';
import type { ShareDirGroupEntry } from '../../../common/wire/harbelShareDir';
import type { ShareDirGroup } from '../records';
import { buildShareDirCopyRequests } from './buildShareDirCopyRequests';
import { mapShareDirEntries, mapShareDirs } from './mapShareDirs';
import { pagesOfFolder } from './pagesOfFolder';

const nobody = {
  ownerUin: 0,
  ownerNickname: '',
  createUserUin: 0,
  createUserNickname: '',
  createUserLogo: '',
};
const group: ShareDirGroup = {
  dirKey: '',
  dirName: '',
  dirCtime: 0,
  dirMtime: 0,
  pdirKey: '',
  ...nobody,
  recentOpDesc: '',
  userCount: 0,
  members: [],
};

test.each<[string, unknown, Partial<ShareDirGroup>]>([
  ['nothing', {}, {}],
  [
    'a folder',
    { dir_item: { dir_key: 'g', dir_name: '帆船', dir_ctime: 1, dir_mtime: 2, pdir_key: 'root' } },
    { dirKey: 'g', dirName: '帆船', dirCtime: 1, dirMtime: 2, pdirKey: 'root' },
  ],
  [
    'an owner beside who made it',
    {
      dir_item: { owner_nick_name: '安', ext_info: { owner_uin: 7 } },
      create_user: { uin: '8', nick_name: '贝', https_logo: 'https://a/b' },
    },
    {
      ownerUin: 7,
      ownerNickname: '安',
      createUserUin: 8,
      createUserNickname: '贝',
      createUserLogo: 'https://a/b',
    },
  ],
  ['a maker with a number as text', { create_user: { uin: '8' } }, { ownerUin: 8, createUserUin: 8 }],
  ['a maker with a number', { create_user: { uin: 8 } }, { ownerUin: 8, createUserUin: 8 }],
  [
    'an owner without a number',
    { dir_item: { ext_info: { owner_uin: '' } }, create_user: { uin: '8' } },
    { ownerUin: 8, createUserUin: 8 },
  ],
  ['an older picture', { create_user: { logo: 'https://a/c' } }, { createUserLogo: 'https://a/c' }],
  ['who did something', { recent_op_info: { op_nick_name: '贝' } }, { recentOpDesc: '贝 操作了共享组' }],
  ['what was done', { recent_op_info: { op_nick_name: '贝', desc: '改名' } }, { recentOpDesc: '改名' }],
  [
    'empty fields before others that tell the same',
    {
      create_user: { https_logo: '', logo: 'https://a/c' },
      recent_op_info: { desc: '', op_nick_name: '贝' },
      user_list: [{ uin: 8, https_logo: '', avatar: 'https://a/d' }],
    },
    {
      createUserLogo: 'https://a/c',
      recentOpDesc: '贝 操作了共享组',
      userCount: 1,
      members: [{ uin: 8, nickname: '', logo: 'https://a/d' }],
    },
  ],
  [
    'members',
    { user_list: [{ uin: '8', nick_name: '贝', avatar: 'https://a/d' }, { uin: 9 }] },
    {
      userCount: 2,
      members: [
        { uin: 8, nickname: '贝', logo: 'https://a/d' },
        { uin: 9, nickname: '', logo: '' },
      ],
    },
  ],
])('a group with %s', (_, sent, read) => {
  expect(mapShareDirs([sent as Loose<ShareDirGroupEntry>])).toEqual([{ ...group, ...read }]);
});

const place = { pdir_key: 'p', ppdir_key: 'pp' };
const readPlace = { parentKey: 'p', grandParentKey: 'pp' };

test('a folder of a group has its folders first, then its files', () => {
  const dir = { ...place, dir_key: 'd', dir_name: '图', dir_ctime: 1, dir_mtime: 2 };
  const file = { ...place, file_id: 'f', filename: 'a.jpg', file_size: 3, file_ctime: 4, file_mtime: 5 };
  const entries = mapShareDirEntries(
    [{ ...dir, ext_info: { owner_nickname: '安' } }],
    [{ ...file, ext_info: { upload_nickname: '贝' } }],
    'open',
  );
  expect(entries).toEqual([
    { ...readPlace, key: 'd', name: '图', isDir: true, size: 0, ctime: 1, mtime: 2, sharerName: '安' },
    { ...readPlace, key: 'f', name: 'a.jpg', isDir: false, size: 3, ctime: 4, mtime: 5, sharerName: '贝' },
  ]);
});

test.each([
  [{ thumb_url: 'https://a/1', ext_info: { https_url: 'https://a/2' } }, { thumbUrl: 'https://a/1' }],
  [{ ext_info: { https_url: 'https://a/2', thumb_url: 'https://a/3' } }, { thumbUrl: 'https://a/2' }],
  [{ ext_info: { thumb_url: 'https://a/3' } }, { thumbUrl: 'https://a/3' }],
  [{ thumb_url: '', ext_info: { https_url: '', thumb_url: 'https://a/3' } }, { thumbUrl: 'https://a/3' }],
  [
    { ext_info: { valdren_docs_info: { raw_doc_url: '//a/sheet/1' } } },
    { valdrenDocsUrl: 'https://a/sheet/1' },
  ],
  [{}, { size: -1, parentKey: 'open' }],
])('a file that is sent with %j', (sent, read) => {
  expect(mapShareDirEntries([], [sent], 'open')).toEqual([expect.objectContaining(read)]);
});

test('a folder is read to its end also when its pages are shorter than asked for', async () => {
  const all = Array.from({ length: 9 }, (_, at) => ({ key: String(at) }));
  const load = async (start: number) => ({ items: all.slice(start, start + 3), hasMore: start < 6 });
  const shown: unknown[] = [];
  for await (const { items } of pagesOfFolder(5, load)) shown.push(items.length);
  expect(shown).toEqual([3, 5, 7, 9]);
});

test('nothing is missing when an entry of a short page goes while the next one is read', async () => {
  let all = Array.from({ length: 9 }, (_, at) => ({ key: String(at) }));
  const load = async (start: number) => {
    if (start === 4) all = all.slice(-8);
    return { items: all.slice(start, start + 3), hasMore: start + 3 < all.length };
  };
  const shown: unknown[] = [];
  for await (const { items } of pagesOfFolder(5, load)) shown.push(items.length);
  expect(shown.at(-1)).toBe(9);
});

test('things of the drive go into a group by kind, and each tells where it lies', () => {
  const target = {
    dstPdirKey: 'g',
    dstPpdirKey: '',
    dstOwnerUin: 7,
    shareRootDirUin: 7,
    shareRootDirKey: 'g',
  };
  const items = [
    { key: 'd', name: '图', isDir: true, parentKey: 'a' },
    { key: 'f1', name: '1', isDir: false, parentKey: 'a', grandParentKey: 'aa' },
    { key: 'f2', name: '2', isDir: false, parentKey: 'b' },
  ];
  expect(buildShareDirCopyRequests(items, target)).toEqual([
    {
      ...target,
      srcPdirKey: 'a',
      srcPpdirKey: 'aa',
      fileList: [
        { pdirKey: 'a', ppdirKey: 'aa', fileId: 'f1', filename: '1' },
        { pdirKey: 'b', ppdirKey: '', fileId: 'f2', filename: '2' },
      ],
      dirList: [],
    },
    {
      ...target,
      srcPdirKey: 'a',
      srcPpdirKey: '',
      fileList: [],
      dirList: [{ pdirKey: 'a', ppdirKey: '', dirKey: 'd', dirName: '图' }],
    },
  ]);
  expect(buildShareDirCopyRequests([], target)).toEqual([]);
});
