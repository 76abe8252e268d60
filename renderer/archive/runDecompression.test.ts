import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DiskError } from '../drive/api/DiskError';
import type { DecompressProgressInfo } from '../drive/services/DiskPreviewService';
import { runDecompression } from './runDecompression';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const input = {
  archive: { key: 'a', parentKey: 'p', name: 'a.zip', isDir: false, size: 1, modifyTime: 0 },
  dstPdirKey: 'p',
  dstPPdirKey: 'r',
  selectedPaths: [],
};
const refused = new DiskError({ code: 'disk/compress_password_wrong', message: '', cause: { ret: 156336 } });

type Reading = DecompressProgressInfo | Error;
const at = (progress: number): Reading => ({ status: 'processing', progress });
const done: Reading = { status: 'done', progress: 100 };

/** Answers the last that was told, in how many seconds, and which tasks were cancelled. */
async function follow(readingOf: (count: number) => Reading, cancelAfter?: number) {
  const stop = new AbortController();
  const told: DecompressProgressInfo[] = [];
  const cancelled: string[] = [];
  let readings = 0;
  const previewService = {
    // The service takes a second to begin.
    decompress: () => new Promise<string>(resolve => setTimeout(resolve, 1000, 'task')),
    async queryProgress() {
      const reading = readingOf(readings++);
      if (reading instanceof Error) throw reading;
      return reading;
    },
    cancelDecompress: async (task: string) => void cancelled.push(task),
  };
  const started = Date.now();
  if (cancelAfter !== undefined) setTimeout(() => stop.abort(), cancelAfter);
  const running = runDecompression(input, {
    previewService,
    signal: stop.signal,
    tell: progress => told.push(progress),
  }).catch((error: Error) => error);
  await vi.runAllTimersAsync();
  const failure = await running;
  return { last: told.at(-1)?.status, failure, seconds: (Date.now() - started) / 1000, cancelled };
}

test.each([
  {
    when: 'it takes five minutes',
    reading: (count: number) => (count < 150 ? at(count / 2) : done),
    last: 'done',
  },
  {
    when: 'some readings fail',
    reading: (count: number) => (count % 50 ? new Error('offline') : count < 300 ? at(count) : done),
    last: 'done',
  },
  { when: 'nothing moves for two minutes', reading: () => at(7), last: 'failed', cancelled: ['task'] },
  { when: 'the service refuses', reading: () => refused, failure: refused },
])('an unpacking is followed when $when', async ({ reading, last, failure, cancelled = [] }) => {
  expect(await follow(reading)).toMatchObject({ last, failure, cancelled });
});

test.each([
  { when: 'before its task is known', after: 10 },
  { when: 'halfway', after: 9000 },
])('a cancel $when reaches the task, and nothing is told any more', async ({ after }) => {
  const { last, cancelled } = await follow(count => (count > 5 ? done : at(count)), after);
  expect(cancelled).toEqual(['task']);
  expect(last).not.toBe('done');
});
