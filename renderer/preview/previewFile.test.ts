import { configureStore } from '@reduxjs/toolkit';
import { expect, test } from 'vitest';
import type { DiskItem } from '../../common/diskItem';
import type { NativeOpenTarget } from '../../common/nativeOpen';
import type { DiskPreviewService } from '../drive/services/DiskPreviewService';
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
  const asked: { resolve(info: { fileSha1: string }): void; reject(error: Error): void }[] = [];
  const previewService = {
    fetchDownloadInfoForNativeOpen: () =>
      new Promise((resolve, reject) => void asked.push({ resolve, reject })),
  } as unknown as DiskPreviewService;
  return {
    asked,
    nativeOpen,
    preview: (item = letter) => previewFile(item, { previewService, nativeOpen }),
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

test('what its user has canceled is not opened any more', async () => {
  const { preview, asked, nativeOpen, hashes, shown } = page();
  const opening = preview();
  await nativeOpen.cancelOpen(letter.key);
  expect(shown()).toEqual([]);
  asked[0]!.resolve({ fileSha1: 'late' });
  await opening;
  expect(hashes()).toEqual([]);
});

test('a document that can not be had tells why, and other kinds have no application', async () => {
  const { preview, asked, shown } = page();
  const opening = preview();
  asked[0]!.reject(new Error('busy'));
  await expect(opening).rejects.toThrow('busy');
  expect(shown()).toEqual([]);
  expect(await preview({ ...letter, name: '图.pdf' })).toMatchObject({ type: 'none' });
});
