import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiskApi } from '../api/DiskApi';
import { DiskPreviewService } from './DiskPreviewService';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const archive = {
  key: 'a',
  parentKey: 'p',
  name: '资料.7Z',
  isDir: false,
  size: 1,
  modifyTime: 0,
  sha: 'hash',
};
const refusal = (ret: number) => Object.assign(new Error(`http://secret/${ret}`), { ret });

/** A service whose next answers are refusals with these codes; its links carry numbers. */
function serviceRefusing(codes: number[]) {
  const calls: { url: string; compressType: number }[] = [];
  let links = 0;
  const answer = async (call: (typeof calls)[number]) => {
    calls.push(call);
    const code = codes.shift();
    if (code) throw refusal(code);
    return { fileList: [], dirList: [], taskId: 'task' };
  };
  const diskApi = {
    getDownloadInfo: async () => ({ fileList: [{ downloadUrl: `link ${++links}`, cookie: 'name=a=b' }] }),
    getCompressFileList: answer,
    decompressFile: answer,
  } as unknown as DiskApi;
  const ipc = { invoke: vi.fn() };
  const needs = { diskApi, ipc, siteAddress: '', getVipState: () => undefined, getUid: () => '7' };
  return { calls, service: new DiskPreviewService(needs) };
}

const target = { dstPdirKey: 'p', dstPPdirKey: 'r', selectedPaths: [] };

test.each([
  { when: 'at once', minutes: 0, codes: [], links: ['link 1', 'link 1'] },
  { when: 'when the link is old', minutes: 9, codes: [], links: ['link 1', 'link 2'] },
  {
    when: 'when the link has died early',
    minutes: 0,
    codes: [0, 1020],
    links: ['link 1', 'link 1', 'link 2'],
  },
])('an open archive is unpacked $when', async ({ minutes, codes, links }) => {
  const { service, calls } = serviceRefusing(codes);
  await service.fetchCompressFileList(archive);
  vi.setSystemTime(Date.now() + minutes * 60_000);
  expect(await service.decompress({ archive, ...target })).toBe('task');
  expect(calls.map(({ url }) => url)).toEqual(links);
  expect(calls[0]).toMatchObject({ compressType: 3, sha: 'hash', cookieName: 'name', cookieValue: 'a=b' });
});

test('an archive of the safe box is read with the hash that its folder lists, where its link has none', async () => {
  const { service, calls } = serviceRefusing([]);
  const downloadSource = { url: 'box', sha: '', cookie: '' };
  await service.fetchCompressFileList(archive, { downloadSource });
  expect(calls).toMatchObject([{ url: 'box', sha: 'hash' }]);
});

test.each([
  { codes: [50000, 50000, 50000], seconds: 7, error: undefined },
  { codes: [50000, 50000, 50000, 50000], seconds: 7, error: '获取压缩包文件列表失败' },
  { codes: [156318], seconds: 0, error: '获取压缩包文件列表失败' },
])(
  'a list that is refused with $codes takes $seconds s and tells $error',
  async ({ codes, seconds, error }) => {
    const started = Date.now();
    const listing = serviceRefusing(codes)
      .service.fetchCompressFileList(archive)
      .then(() => undefined)
      .catch((failure: Error) => failure.message);
    await vi.runAllTimersAsync();
    expect(await listing).toBe(error);
    expect((Date.now() - started) / 1000).toBe(seconds);
  },
);

test.each([
  { ret: 156318, code: 'disk/compress_encrypted' },
  { ret: 156336, code: 'disk/compress_password_wrong' },
  { ret: 22081, code: 'disk/compress_space_insufficient' },
  { ret: 1, code: 'disk/compress_decompress_failed' },
])('an unpacking that is refused with $ret fails as $code', async ({ ret, code }) => {
  const { service } = serviceRefusing([ret]);
  const failure = await service.decompress({ archive, ...target }).catch((error: Error) => error);
  expect(failure).toMatchObject({ code, message: expect.not.stringContaining('http') });
});
