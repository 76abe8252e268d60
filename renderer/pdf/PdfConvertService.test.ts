import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RequestProtocolError } from '../foundation/errors';
import type { PdfConvertApi, PdfConvertProgress } from './PdfConvertApi';
import { PdfConvertService } from './PdfConvertService';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const request = {
  fileId: 'f',
  filename: '潮汐',
  pdirKey: 'd',
  ppdirKey: '',
  convertType: 'word',
  fileSize: 1,
} as const;

/** A service whose readings are given, one after the other; a text is a failed one. */
function conversion(readings: (Partial<PdfConvertProgress> | string)[], started = Promise.resolve('task')) {
  const terminated: string[] = [];
  const api = {
    startConvert: async () => ({ taskId: await started }),
    queryProgress: async () => {
      const reading = readings.shift()!;
      if (typeof reading === 'string') throw new Error(reading);
      return { status: 0, ...reading };
    },
    terminateConvert: async (taskId: string) => void terminated.push(taskId),
  } as unknown as PdfConvertApi;
  const stop = new AbortController();
  const run = (fileSize = 1) =>
    new PdfConvertService(api)
      .convert({ ...request, fileSize }, { signal: stop.signal, onProgress: () => {} })
      .catch(error => `${error.reason}: ${error.message}`);
  return { run, stop, terminated };
}

const done = { status: 100, fileId: 'new', fileSize: 5 };
const file = { fileId: 'new', fileSize: 5 };
const still = { status: 0 };

test.each([
  {
    when: 'progress comes back in time',
    readings: [{ status: 10 }, still, still, 'x', { status: 20 }, done],
    end: file,
  },
  {
    when: 'it stands still',
    readings: [{ status: 10 }, still, still, still, still],
    end: 'failed: 转换失败',
  },
  { when: 'no answer comes', readings: ['x', 'x', 'x', 'gone'], end: 'query_failed: 进度查询失败：gone' },
  {
    when: 'there is no space',
    readings: [{ status: -1, errorMsg: '存储空间不足' }],
    end: 'no_space: 转换失败，容量不足',
  },
  { when: 'it was cancelled elsewhere', readings: [{ status: 5 }, { status: -2 }], end: undefined },
  {
    when: 'the service says why not',
    readings: [1, 2, 3, 4].map(() => ({ status: -1, errorMsg: '文档中没有可转换的文字' })),
    end: 'failed: 文档中没有可转换的文字',
  },
])('a conversion ends well or with a reason when $when', async ({ readings, end }) => {
  const running = conversion(readings).run();
  await vi.runAllTimersAsync();
  expect(await running).toEqual(end);
});

test('a conversion is cancelled at once, and in the cloud as soon as its number is known', async () => {
  let tell = (_taskId: string) => {};
  const { run, stop, terminated } = conversion([done], new Promise(resolve => (tell = resolve)));
  const running = run();
  stop.abort();
  expect([await running, terminated]).toEqual([undefined, []]);
  tell('late');
  await vi.runAllTimersAsync();
  expect(terminated).toEqual(['late']);
});

test('what cannot begin says why', async () => {
  const full = new RequestProtocolError({ ret: 1053, retmsg: '', protocol: '', cmdName: '', cmd: 0 });
  expect(await conversion([], Promise.reject(full)).run()).toMatch(/^no_space/);
  expect(await conversion([]).run(200 * 1024 * 1024)).toBe('over_size: 不支持大于200M的文件');
});
