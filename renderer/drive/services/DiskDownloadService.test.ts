import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RateLimitError } from '../../foundation/errors';
import { DiskApi, type FileRef } from '../api/DiskApi';
import { DiskDownloadService } from './DiskDownloadService';
import { packZipName } from './packZipName';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const tooMany = new RateLimitError({ ret: 190054, protocol: '', cmdName: '', cmd: 2402 });
const files = (count: number) =>
  Array.from({ length: count }, (_, index) => ({
    key: `f${index}`,
    parentKey: 'p',
    name: 'a',
    isDir: false,
  }));

/** Each request is first checked by `admit`, with its number. */
function serviceWith(admit: (request: number) => void, vip = { isVip: true, isSuperVip: true }) {
  const requests: { at: number; count: number }[] = [];
  const getDownloadInfo = async ({ files }: { files: FileRef[] }) => {
    requests.push({ at: Date.now(), count: files.length });
    admit(requests.length);
    await new Promise(resolve => setTimeout(resolve, 10));
    return { fileList: files.map(({ fileId }) => ({ fileId })) };
  };
  const diskApi = { getDownloadInfo } as unknown as DiskApi;
  return {
    service: new DiskDownloadService({ diskApi, getVipState: () => vip, awaitSaves: async () => {} }),
    requests,
  };
}

test('links come in the order of the files, the first batch before all others', async () => {
  const { service, requests } = serviceWith(() => {});
  const folder = { key: 'd', parentKey: 'p', name: 'd', isDir: true };
  const progress = vi.fn();
  const asking = service.fetchDownloadInfo([folder, ...files(25)], undefined, undefined, progress);
  await vi.runAllTimersAsync();
  const { fileList } = await asking;
  expect(fileList.map(link => link.fileId)).toEqual(files(25).map(file => file.key));
  expect(fileList[0]!.channelCount).toBe(4);
  expect(requests.map(({ count }) => count)).toEqual([10, 10, 5]);
  expect(requests[1]!.at).toBe(requests[2]!.at);
  expect(requests[1]!.at).toBeGreaterThan(requests[0]!.at);
  expect(progress).toHaveBeenLastCalledWith(25, 25);
});

test('a rate limit holds all requests back, longer each time, and not for ever', async () => {
  const { service, requests } = serviceWith(request => {
    if (request <= 5) throw tooMany;
  });
  const start = Date.now();
  const first = service.fetchDownloadInfo(files(1));
  await vi.advanceTimersByTimeAsync(1);
  const second = service.fetchDownloadInfo(files(1));
  await vi.runAllTimersAsync();
  await Promise.all([first, second]);
  const seconds = [...new Set(requests.map(({ at }) => Math.round((at - start) / 1000)))];
  expect(seconds[0]).toBe(0);
  expect(seconds[1]).toBe(5);

  const refusing = serviceWith(() => {
    throw tooMany;
  });
  const refused = expect(refusing.service.fetchDownloadInfo(files(1))).rejects.toMatchObject({
    code: 'disk/download_info_failed',
    // Its row may be read in another language later.
    failure: { code: 'download/no-info' },
    cause: tooMany,
  });
  await vi.runAllTimersAsync();
  await refused;
  const pauses = refusing.requests.slice(1).map(({ at }, index) => at - refusing.requests[index]!.at);
  expect(pauses).toEqual([5000, 10_000, 20_000, 40_000, 80_000]);
});

test.each([
  {
    what: 'on which all is gone leads to the next one',
    answers: [{ file_list: ['a', 'b'].map(file_id => ({ file_id, file_status: 1 })) }],
    read: { items: [], hasMore: true, nextOffset: 7 },
  },
  {
    what: 'that comes empty in its middle is asked for once more',
    answers: [{ finish_flag: false }, { finish_flag: true, file_list: [{ file_id: 'a' }] }],
    read: { items: [{ key: 'a' }], hasMore: false, nextOffset: 6 },
  },
])('a page of a shared folder $what', async ({ answers, read }) => {
  const diskApi = new DiskApi({ webapp: async () => answers.shift() } as never);
  const service = new DiskDownloadService({
    diskApi,
    getVipState: () => undefined,
    awaitSaves: async () => {},
  });
  const page = { dirKey: 'd', dirName: '', shareKey: 's', start: 5, count: 2 };
  expect(await service.listShareDirPage(page)).toMatchObject(read);
});

test.each([
  [['report.final.docx'], 'report.final'],
  [['photo.jpg', 'b', 'c'], 'photo等3个文件'],
  [['.profile'], '.profile'],
  [['一'.repeat(40)], '一'.repeat(28)],
  [[`${'一'.repeat(27)}😀😀`], `${'一'.repeat(27)}😀`],
  [[], ''],
])('a pack of %j is called %j', (names, expected) => {
  expect(packZipName(names.map(name => ({ name })))).toBe(expected);
});
