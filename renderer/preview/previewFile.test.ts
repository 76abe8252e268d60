import { configureStore } from '@reduxjs/toolkit';
import { expect, test } from 'vitest';
import type { DiskItem } from '../../common/diskItem';
import type { NativeOpenTarget } from '../../common/nativeOpen';
import type { DiskPreviewService, NativeOpenDownloadInfo } from '../drive/services/DiskPreviewService';
import { ApiError } from '../foundation/errors';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { NativeOpenService } from '../transfer/nativeEdit/NativeOpenService';
import { nativeOpenReducer } from '../transfer/nativeEdit/nativeOpenSlice';
import { previewFile } from './previewFile';

const letter: DiskItem = {
  key: 'f',
  parentKey: 'dir',
  name: '信.DOCX',
  isDir: false,
  size: 1,
  modifyTime: 1,
};

/** The service's answers come when the test gives them. */
function page() {
  const store = configureStore({ reducer: { nativeOpen: nativeOpenReducer } });
  const opened: NativeOpenTarget[] = [];
  const platform = {
    runtime: { kind: 'desktop', is: (kind: string) => kind === 'desktop' },
    nativeOpen: {
      open: async (target: NativeOpenTarget) => void opened.push(target),
      cancel: async () => {},
    },
  } as unknown as PlatformAdapter;
  const nativeOpen = new NativeOpenService({ platform, dispatch: store.dispatch });
  type Info = Pick<NativeOpenDownloadInfo, 'fileSha1' | 'fileVersion' | 'nameNow' | 'parentNow'>;
  const asked: { resolve(info: Info): void; reject(error: Error): void }[] = [];
  const previewService = {
    fetchDownloadInfoForNativeOpen: () =>
      new Promise((resolve, reject) => void asked.push({ resolve, reject })),
    fetchDocPreviewInfo: async () => ({ previewUrl: 'document page' }),
    getOfficePreviewUrl: () => 'browser page',
  } as unknown as DiskPreviewService;
  return {
    asked,
    opened,
    nativeOpen,
    preview: (item = letter) => previewFile(item, { previewService, nativeOpen, playFilm() {}, platform }),
    hashes: () => opened.map(({ fileSha1 }) => fileSha1),
    shown: () => Object.values(store.getState().nativeOpen.openingFiles).map(({ status }) => status),
  };
}

test('a document that is opened twice at once is opened as the last answer has it', async () => {
  const { preview, asked, hashes, shown } = page();
  const both = [preview(), preview()];
  expect(shown()).toEqual(['asked']);
  asked[1]!.resolve({ fileSha1: 'second' });
  asked[0]!.resolve({ fileSha1: 'first' });
  expect((await Promise.all(both)).map(({ type }) => type)).toEqual(['nativeOpen', 'nativeOpen']);
  expect([hashes(), shown()]).toEqual([['second'], []]);
});

test.each([
  { service: 'tells versions', listed: 'dir', fileVersion: 2, goesTo: 'now' },
  { service: 'tells no versions', listed: 'dir', goesTo: 'dir' },
  { service: 'lists no folder for it', listed: '', goesTo: 'now' },
])(
  'saves of a document that others have renamed go to the folder "$goesTo" when the service $service',
  async row => {
    const { preview, asked, opened } = page();
    const opening = preview({ ...letter, parentKey: row.listed });
    const { fileVersion } = row;
    asked[0]!.resolve({ fileSha1: '', fileVersion, nameNow: '新.docx', parentNow: 'now' });
    await opening;
    expect(opened).toMatchObject([{ pdirKey: row.goesTo, fileName: '新.docx' }]);
  },
);

test('what its user has canceled is not opened any more', async () => {
  const { preview, asked, nativeOpen, hashes, shown } = page();
  const opening = preview();
  await nativeOpen.cancelOpen(letter.key);
  expect(shown()).toEqual([]);
  asked[0]!.resolve({ fileSha1: 'late' });
  await opening;
  expect(hashes()).toEqual([]);
});

test.each([
  { name: '信.docx', shownBy: { type: 'office', previewUrl: 'browser page' } },
  { name: '信.txt', shownBy: { type: 'document', previewUrl: 'document page' } },
  { name: '表.csv', shownBy: { type: 'none' } },
])('$name, which no application could open, is shown in another way', async ({ name, shownBy }) => {
  const { preview, asked, shown } = page();
  const opening = preview({ ...letter, name });
  asked[0]!.reject(new Error('busy'));
  expect(await opening).toMatchObject(shownBy);
  expect(shown()).toEqual([]);
});

test('without a connection a document tells why it does not open', async () => {
  const { preview, asked } = page();
  const opening = preview();
  asked[0]!.reject(new Error('no answer', { cause: new ApiError({ status: 0, url: '' }) }));
  await expect(opening).rejects.toThrow('no answer');
});
