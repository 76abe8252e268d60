import { expect, test } from 'vitest';
import { mapArchiveList, readDecompressAnswer } from './archives';
import { DiskApi } from './DiskApi';
import { mapDownloadLinkEntry, mapDriveLink } from './downloadLinks';
import { mapIncrementalListing } from './listings';
import { mapRecyclePage } from './recycleBin';

test('a listing has its folders first, and its files know their folder and type', () => {
  const doc = (kind: string) => ({ valdren_docs_info: { raw_doc_url: `//docs.localhost/${kind}/1` } });
  const { addItems, ...flags } = mapIncrementalListing(
    {
      FileItem_items: [
        { file_id: 'f1', pdir_key: '', filename: 'a.B.TXT', file_sha: '' },
        { file_id: 'f2', pdir_key: 'p', filename: '表.txt', ext_info: doc('smartsheet') },
        { file_id: 'f3', filename: '.profile', ext_info: { thumb_url: 'http://x/t' } },
      ],
      DirItem_items: [{ dir_key: 'd', dir_name: 'd.txt', dir_detail_info: { total_file_size: 7 } }],
    },
    'listed',
  );
  expect(flags).toEqual({ serverVersion: '', finishFlag: true, overflowFlag: false });
  expect(addItems.map(({ key, parentKey, fileType }) => [key, parentKey, fileType])).toEqual([
    ['d', 'listed', undefined],
    ['f1', 'listed', 'txt'],
    ['f2', 'p', 'valdren_smart_sheet'],
    ['f3', 'listed', undefined],
  ]);
  expect([addItems[0]!.size, addItems[3]!.thumbUrl]).toEqual([7, 'http://x/t']);
});

test.each([
  [{ filename: 'a.txt', download_url: 'http://x/b.txt' }, 'a.txt'],
  [{ download_url: 'http://x/b.txt?fname=%25E4%25B8%2580.txt' }, '一.txt'],
  [{ download_url: 'http://x/b.txt?fname=100%25' }, '100%'],
  [{ download_url: 'http://x/d/a%20b.txt' }, 'a b.txt'],
  [{ download_url: 'http://x/d/ab' }, ''],
  [{ download_url: 'nonsense' }, ''],
])('the link %j is for a file named "%s"', (entry, name) => {
  expect(mapDriveLink(entry).fileName).toBe(name);
});

test('a link whose https address is empty has the other one', () => {
  const entry = { https_download_url: '', download_url: 'http://x/a' };
  const link = { downloadUrl: 'http://x/a' };
  expect([mapDriveLink(entry), mapDownloadLinkEntry(entry)]).toMatchObject([link, link]);
});

test('a speed limit of 0 is none, and drive and share links prefer different cookies', () => {
  const entry = { cookie: 'single', cookie_name: 'name', cookie_value: 'value' };
  expect(mapDriveLink({ ...entry, org_speed: 0 })).toMatchObject({ speedLimit: 0, cookie: 'name=value' });
  expect(mapDriveLink({ concurrent: 0 })).toMatchObject({ speedLimit: 204_800, channelCount: undefined });
  expect(mapDownloadLinkEntry(entry).cookie).toBe('single');
});

test.each([
  [{ high_prority: 0 }, 2],
  [{ high_prority: 3 }, 1],
  [{ highPrority: true }, 1],
  [{ isHighPriority: true }, 1],
  [{}, 2],
])('a share link with %j has the priority %i', (entry, priority) => {
  expect(mapDownloadLinkEntry(entry).highPrority).toBe(priority);
});

test.each([
  { flag: 1, files: 1, hasMore: false },
  { flag: false, files: 1, hasMore: true },
  { flag: undefined, files: 1, hasMore: true },
  { flag: false, files: 0, hasMore: false },
  { flag: undefined, files: 0, hasMore: false },
  { flag: false, files: 0, hasMore: true, isEndKnown: true },
])(
  'a page of a shared folder has one behind it, or not: %j',
  async ({ flag, files, hasMore, isEndKnown }) => {
    const file_list = Array(files).fill({ file_id: 'f' });
    const answers = [{ finish_flag: isEndKnown }, { finish_flag: flag, file_list }];
    const api = new DiskApi({ webapp: async () => answers.shift() } as never);
    const page = { dirKey: 'd', dirName: '', start: 0, count: 100, shareKey: '1' };
    await api.shareDirList(page);
    expect(await api.shareDirList(page)).toMatchObject({ hasMore });
  },
);

test('entries of the bin expire in whole seconds', () => {
  const { items, hasMore, total } = mapRecyclePage({
    file_list: [{ file_id: 'a', file_ttl: 1999 }, { file_id: 'b' }],
    total: 5,
  });
  expect(items.map(item => item.expireTime)).toEqual([1, undefined]);
  expect({ hasMore, total }).toEqual({ hasMore: true, total: 5 });
});

test('an answer about archives is its result, or an error with the code', () => {
  expect(readDecompressAnswer({ retcode: 0, result: { a: 1 } }, '')).toEqual({ a: 1 });
  expect(readDecompressAnswer({ retcode: 0 }, '')).toEqual({ retcode: 0 });
  const failureOf = (answer: unknown) => {
    try {
      return readDecompressAnswer(answer, '');
    } catch (error) {
      return error;
    }
  };
  expect(failureOf({ code: 7 })).toMatchObject({ ret: 7 });
  expect(failureOf('busy')).toMatchObject({ ret: -1 });
  expect(failureOf({ retcode: 0, result: 7 })).toMatchObject({ ret: -1 });
  expect(
    mapArchiveList({
      files: [{ name: 'd/', is_dir: true }, { name: 'd/a', length: '12' }, { length: 5 }],
    }),
  ).toEqual({
    dirList: [{ dirName: 'd/', dirPath: 'd/' }],
    fileList: [{ fileName: 'd/a', fileSize: 12, filePath: 'd/a' }],
  });
});
