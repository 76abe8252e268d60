import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  type DownloadCaseResult,
  downloadTestCases,
  type UploadCaseResult,
  uploadTestCases,
} from '../../../common/netDiag';
import type { Webapp } from '../cloud';
import { downloadConcurrency } from '../tiers';
import { cloudSpaceShortage } from './cloudSpaceShortage';
import { compareDownload } from './compareDownload';
import { compareUpload } from './compareUpload';
import { computeRateStats } from './computeRateStats';
import { findDownloadCandidates, pickDownloadCandidates } from './findDownloadCandidates';
import { measureStreams } from './measureStreams';
import { RateMeter } from './RateMeter';
import { runOutsideUpload } from './runOutsideUpload';
import { splitRanges } from './splitRanges';
import type { UploadCaseRun } from './UploadCaseRun';

const megabyte = 2 ** 20;

test('a steady rate leaves out the first second, and a short run has none', () => {
  const slowStart = [
    { t: 1000, bytes: 1 * megabyte },
    { t: 3000, bytes: 21 * megabyte },
  ];
  expect(computeRateStats(slowStart, 3000)).toEqual({
    avgBps: 7 * megabyte,
    steadyBps: 10 * megabyte,
    peakBps: 10 * megabyte,
    samples: [1, 1, 10, 10, 10, 10].map(rate => rate * megabyte),
  });
  expect(computeRateStats([{ t: 750, bytes: 750 }], 750)).toEqual({
    avgBps: 1000,
    steadyBps: 1000,
    peakBps: 1000,
    samples: [1000],
  });
  const lateStart = [
    { t: 1000, bytes: 0 },
    { t: 1200, bytes: 12 * megabyte },
  ];
  expect(computeRateStats(lateStart, 1200)).toMatchObject({ peakBps: 10 * megabyte });
  expect(computeRateStats([], 0)).toEqual({ avgBps: 0, steadyBps: 0, peakBps: 0, samples: [] });
});

test('what a slow line takes at once is no peak', () => {
  const lumps = Array.from({ length: 20 }, (_, at) => ({ t: at * 1000, bytes: at * 0.25 * megabyte }));
  lumps.splice(10, 1, { t: 9100, bytes: 2.5 * megabyte });
  const { avgBps, peakBps } = computeRateStats(lumps, 19_000);
  expect(peakBps / avgBps).toBeLessThan(1.15);
});

test('what the system still holds back was not sent, and a line that takes no more is dead', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let waiting = 0;
  const meter = new RateMeter(
    () => {},
    () => waiting,
  );
  meter.begin();
  for (let second = 1; second <= 3; second++) {
    vi.advanceTimersByTime(1000);
    waiting = 4000;
    meter.advance('file', 4000 + second * 1000);
  }
  vi.advanceTimersByTime(4900);
  const stop = new AbortController();
  meter.stopWith(stop.signal);
  vi.advanceTimersByTime(400);
  stop.abort();
  // The connection is closed, and with it goes what waited in it.
  waiting = 0;
  const { bytes, avgBps } = meter.stop();
  expect(bytes).toBe(3000);
  expect(avgBps).toBeGreaterThan(900);
  expect(meter.isDead).toBe(true);
});

test('a machine that stands still has no dead line, and its time is no part of the speed', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const meter = new RateMeter(() => {});
  meter.begin();
  const now = performance.now.bind(performance);
  let stoodStillMs = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + stoodStillMs);
  onTestFinished(() => clock.mockRestore());
  for (let second = 1; second <= 4; second++) {
    vi.advanceTimersByTime(1000);
    meter.advance('file', second * 1000);
    if (second % 2 === 0) stoodStillMs += 20_000;
  }
  vi.advanceTimersByTime(250);
  expect(meter.isDead).toBe(false);
  expect(meter.stop().avgBps).toBeGreaterThan(900);
});

test.each([
  { size: 100_000, parts: 4, ranges: [[0, 99_999]] },
  {
    size: 200_000,
    parts: 4,
    ranges: [
      [0, 66_665],
      [66_666, 133_331],
      [133_332, 199_999],
    ],
  },
  { size: 10, parts: 1, ranges: [[0, 9]] },
])('$size bytes over $parts connections', ({ size, parts, ranges }) => {
  expect(splitRanges(size, parts)).toEqual(ranges);
});

test('what a server refuses at once is no measurement', async () => {
  const server = createServer((_request, response) => response.writeHead(429).end()).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const speedTest = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const needs = { config: { netdiag: { speedTest } }, signal: new AbortController().signal };
  const { state } = await runOutsideUpload({ needs, tell() {} } as unknown as UploadCaseRun);
  expect(state).toBe('fail');
});

test.each([
  { breaks: [true], outcome: { ok: false, message: '传输途中断开' } },
  { breaks: [true, false], outcome: { ok: true, broken: '传输途中断开' } },
])('a download of which all connections break has no speed: $breaks', async ({ breaks, outcome }) => {
  const session = {
    async count({ url, onBytes }: { url: string; onBytes?(count: number): void }) {
      onBytes?.(1000);
      if (url === 'true') throw new Error('net::ERR_FAILED');
    },
  };
  const streams = breaks.map(each => ({ url: String(each) }));
  const measured = measureStreams(session, streams, new AbortController().signal, () => {});
  expect(await measured).toMatchObject(outcome);
});

test('the account and the service decide how many connections a download gets', () => {
  const counts = [['none', 8], ['svip', 8], ['svip'], ['vip', 1], ['none']] as const;
  expect(counts.map(([tier, offered]) => downloadConcurrency(tier, offered))).toEqual([2, 6, 4, 1, 2]);
});

test('small files are measured only where there is no big one', () => {
  const files = [1, 5, 20, 3].map(size => ({ fileId: 'f', pdirKey: 'd', name: '', size: size * megabyte }));
  const sizes = (from: typeof files) => {
    const { candidates, small } = pickDownloadCandidates(from);
    return [small, ...candidates.map(({ size }) => size / megabyte)];
  };
  expect(sizes(files)).toEqual([false, 20]);
  expect(sizes(files.filter(({ size }) => size < 10 * megabyte))).toEqual([true, 5, 3]);
});

test('a file is found although its entry names no folder', async () => {
  const webapp = (async () => ({
    FileItem_items: [{ file_id: 'f', file_size: 2 ** 25 }],
  })) as unknown as Webapp;
  const dir = { dirKey: 'd', pdirKey: '', ppdirKey: '', name: '' };
  const { candidates } = await findDownloadCandidates(webapp, dir, new AbortController().signal);
  expect(candidates).toMatchObject([{ fileId: 'f', pdirKey: 'd' }]);
});

test('a test needs room for more than its own files', () => {
  expect(cloudSpaceShortage(300 * megabyte, 64 * megabyte)).toBe(
    '云端剩余空间不足：需要约 320.0 MB，剩余 300.0 MB',
  );
  expect(cloudSpaceShortage(400 * megabyte, 64 * megabyte)).toBeUndefined();
});

/** In megabytes a second; a text is why there is none. "ms" is how long each was measured. */
type Rates = Record<string, number | string>;

const resultsOf = <Case extends { id: string }>(cases: readonly Case[], rates: Rates) =>
  cases.map(each => {
    const rate = rates[each.id] ?? 0;
    const bps = typeof rate === 'number' ? rate * megabyte : 0;
    const figures = { steadyBps: bps, avgBps: bps, filesPerSec: 10, durationMs: rates.ms ?? 8000 };
    return { ...each, ...figures, state: typeof rate === 'number' ? 'ok' : 'skip', message: rate };
  });

test.each<{ rates: Rates; verdict: string }>([
  { rates: { 'hb-current': '未登录' }, verdict: 'warn Harbel下载测速未完成：未登录' },
  { rates: { 'hb-current': 5 }, verdict: 'warn Harbel下载 5.00 MB/s；第三方资源测速失败' },
  {
    rates: { 'hb-current': 0.4, 'tp-cn-single': 0.5 },
    verdict: 'warn 第三方单连接下载最快仅约 512 KB/s，下载带宽可能受限',
  },
  {
    rates: { 'hb-current': 4, 'hb-single': 1, 'tp-cn-single': 10, ms: 2400 },
    verdict: 'warn Harbel下载 4.00 MB/s；测得时间不足 2.5 秒，无法判断速度是否受限',
  },
  {
    rates: { 'hb-current': 8, 'tp-cn-single': 10, ms: 2400 },
    verdict: 'ok Harbel下载 8.00 MB/s，达到第三方单连接参考',
  },
  {
    rates: { 'hb-current': 31, 'tp-cn-single': 0.5 },
    verdict: 'ok Harbel下载 31.00 MB/s，超过第三方单连接参考（约 512 KB/s）',
  },
  {
    rates: { 'hb-current': 12, 'tp-intl-single': 10 },
    verdict: 'ok Harbel下载 12.00 MB/s，超过第三方单连接参考',
  },
  {
    rates: { 'hb-current': 6, 'tp-cn-single': 10 },
    verdict: 'ok Harbel下载 6.00 MB/s，达到第三方单连接参考（约 10.00 MB/s）的 60%',
  },
  {
    rates: { 'hb-current': 5, 'hb-single': 4, 'tp-cn-single': 10 },
    verdict: 'warn Harbel下载节点到本机的链路较慢：单连接 4.00 MB/s，仅为第三方单连接（10.00 MB/s）的 40%',
  },
  {
    rates: { 'hb-current': 5, 'hb-single': 5, 'tp-cn-single': 10 },
    verdict: 'warn Harbel下载 5.00 MB/s，为第三方单连接参考（约 10.00 MB/s）的 50%，未能充分利用带宽',
  },
])('downloads: $verdict', ({ rates, verdict }) => {
  const results = resultsOf(downloadTestCases, rates).map(each => ({ ...each, concurrency: 1 }));
  const { state, text } = compareDownload(results as unknown as DownloadCaseResult[]).conclusion;
  expect(`${state} ${text}`.startsWith(verdict), text).toBe(true);
});

test.each<{ rates: Rates; limit?: number; usedUp?: boolean; verdict: string }>([
  { rates: { 'up-large': '空间不足' }, verdict: 'warn Harbel上传测速未完成：空间不足' },
  {
    rates: { 'up-large': 550 / 1024, 'tp-up': 2 },
    limit: 500,
    verdict: 'warn 服务端对当前账号下发上传限速 500 KB/s，实测 550 KB/s 已贴近限速',
  },
  {
    rates: { 'up-large': 1, 'tp-up': 2 },
    limit: 500,
    verdict: 'warn Harbel上传 1.00 MB/s，为第三方单连接上行参考（约 2.00 MB/s）的 50%',
  },
  {
    rates: { 'up-large': 0.1, 'tp-up': 0.5 },
    limit: 100,
    verdict: 'warn 服务端对当前账号下发上传限速 100 KB/s，实测 102 KB/s 已贴近限速',
  },
  {
    rates: { 'up-large': 0.5, 'tp-up': 0.6 },
    verdict: 'warn 第三方单连接上行仅约 614 KB/s，上行带宽可能受限',
  },
  { rates: { 'up-large': 0.5, 'tp-up': 0.6, ms: 900 }, verdict: 'warn Harbel上传 512 KB/s；测得时间不足' },
  { rates: { 'up-large': 31, 'tp-up': 0.5 }, verdict: 'ok Harbel上传 31.00 MB/s，超过第三方单连接上行参考' },
  { rates: { 'up-large': 1, 'tp-up': 2 }, usedUp: true, verdict: 'warn 极速上传流量已用完' },
  {
    rates: { 'up-large': 4, 'tp-up': 2, 'up-folder': 1 },
    verdict: 'ok Harbel上传 4.00 MB/s，超过第三方单连接上行参考',
  },
])('uploads: $verdict', ({ rates, limit, usedUp, verdict }) => {
  const results = resultsOf(uploadTestCases, rates) as unknown as UploadCaseResult[];
  const highSpeedFlow = usedUp ? { total: 10, used: 10 } : null;
  const { conclusion } = compareUpload(results, { serverUploadSpeedKBps: limit, highSpeedFlow });
  const { state, text } = conclusion;
  expect(`${state} ${text}`.startsWith(verdict), text).toBe(true);
  expect(text.includes('为大文件速度的 25%——大量小文件时瓶颈在单文件固定开销')).toBe('up-folder' in rates);
});
