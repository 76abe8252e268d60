/*
 * Checks how page requests become download orders and which reports come back to the page. open
 * builds PageDownloads over a fake service that records orders; the tests play the engine by
 * calling an order's callback themselves. The arrays orders, heard and forgotten collect what
 * happened, while refuse and letGo control when a start fails and when a stop ends.
 */
import { expect, test } from 'vitest';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { Signal } from '../../../shell/signal';
import type { ShellPage } from '../../../shell/types';
import { TransferBroadcast } from '../TransferBroadcast';
import { TransferMembership } from '../TransferMembership';
import { TransferPowerSave } from '../TransferPowerSave';
import type { DownloadService } from './DownloadService';
import { PageDownloads } from './PageDownloads';
import type { DownloadOrder } from './planDownload';

/**
 * setImmediate fires after the pending promise callbacks have run, so whatever was put off to the
 * end of a turn has had its chance.
 */
const turn = () => new Promise(resolve => setImmediate(resolve));

/** Pages' downloads over a service that does nothing by itself. */
function open() {
  const page = { destroyed: false, closed: new Signal() } as unknown as ShellPage;
  const heard: TransferTaskSnapshot[][] = [];
  const orders: DownloadOrder[] = [];
  // The promise's executor runs at once, so letGo is already the real resolver when open returns
  // it.
  let letGo = (_isStopped: boolean) => {};
  const stopped = new Promise<boolean>(resolve => {
    letGo = resolve;
  });
  const forgotten: string[] = [];
  let refusal: unknown;
  const service = {
    hasAccount: true,
    createDownload(order: DownloadOrder) {
      if (refusal) throw refusal;
      orders.push(order);
      const filename = order.downloadInfo.filename;
      return { fileId: order.taskId, filename, targetPath: `${order.savePath}/${filename}` };
    },
    startDownload: () => {},
    pauseDownload: () => Promise.resolve(true),
    // Every stop shares this promise and stays open until a test calls letGo.
    stopDownload: () => stopped,
  } as unknown as DownloadService;
  const downloads = new PageDownloads({
    engines: { getDownloadService: () => service },
    openJournal: () => undefined,
    forgetTargets: taskIds => void forgotten.push(...taskIds),
    settings: { getTransfer: () => ({ downloadPath: '' }), getDownloadPath: () => '/home/ann' } as never,
    membership: new TransferMembership(),
    broadcast: new TransferBroadcast({
      push: (_page: ShellPage, _channel: unknown, snapshots: unknown) =>
        void heard.push(snapshots as TransferTaskSnapshot[]),
    } as never),
    powerSave: new TransferPowerSave({ blockSuspension: () => () => {} }, () => false),
  });
  const start = (info: Partial<DownloadStartInput['downloadInfo']> = {}, ended?: () => void) =>
    downloads.start(
      page,
      { taskId: 'a', downloadInfo: { filename: 'a.txt', fileSize: 9, downloadUrl: 'http://x/', ...info } },
      ended,
    );
  return {
    page,
    downloads,
    orders,
    heard,
    forgotten,
    letGo,
    start,
    refuse: (error: unknown) => (refusal = error),
  };
}

test('what a page leaves out is filled in, and no limit stays none', () => {
  const { orders, start } = open();
  start();
  // 0 must survive as a limit of its own, so a default may only replace a missing value; 3.7
  // channels are cut to 3.
  start({ speedLimit: 0, blockSize: 8 * 2 ** 20, channelCount: 3.7 });
  expect(orders.map(({ savePath, downloadInfo }) => ({ savePath, ...downloadInfo }))).toMatchObject([
    { savePath: '/home/ann', speedLimit: 204_800, blockSize: 2 * 2 ** 20, channelCount: 2, highPrority: 2 },
    { savePath: '/home/ann', speedLimit: 0, blockSize: 8 * 2 ** 20, channelCount: 3 },
  ]);
});

// The cases are a system error that gets its own message, an error that brings its own code, and
// an unknown one that falls back to -10201.
test.for([
  { error: { code: 'ENOSPC' }, errorCode: -10105, errorMessage: '磁盘空间不足，请清理空间后重试' },
  { error: { errorCode: -10104 }, errorCode: -10104, errorMessage: '无法创建下载任务，请检查保存目录后重试' },
  { error: new Error('?'), errorCode: -10201, errorMessage: '无法创建下载任务，请检查保存目录后重试' },
])('a start that fails with $error says $errorCode', ({ error, ...told }) => {
  const { start, refuse } = open();
  refuse(error);
  expect(start()).toMatchObject({ status: 'failed', ...told });
});

test('the page hears the latest of each turn, the end at once, and nothing of runs that are over', async () => {
  const { downloads, page, orders, heard, start } = open();
  let ends = 0;
  start({}, () => ends++);
  // The default run is looked up at each call, so report(4) below goes to the second order while
  // report(3) names the first.
  const report = (processed: number, run = orders.at(-1)!) =>
    run.callback({ type: 'process', data: { processed } });
  report(1);
  report(2);
  // Nothing is sent within the turn. Of the two reports only the one with 2 bytes arrives, as a
  // single snapshot.
  expect(heard).toEqual([]);
  await turn();
  expect(heard.splice(0)).toMatchObject([[{ loadedBytes: 2 }]]);

  void downloads.pause('a');
  // The first run is paused, so neither this failure nor its later report of 3 bytes may reach the
  // page.
  orders[0]!.callback({ type: 'fail', error: { ret: 1, msg: '' } });
  start();
  report(3, orders[0]);
  report(4);
  // No turn is awaited before the next check, which proves that the end isn't held back. The size
  // becomes 12 although 9 was announced, and the waiting 4 and the late 5 are not heard.
  orders[1]!.callback({ type: 'done', data: { file_size: 12 } });
  report(5);
  expect(heard.splice(0)).toMatchObject([[{ status: 'completed', loadedBytes: 12, totalBytes: 12 }]]);
  // Only the first start was given this callback, and pause, late failure and restart together
  // must call it exactly once.
  expect(ends).toBe(1);

  start();
  void downloads.cancel('a', page);
  report(6);
  await turn();
  expect(heard).toEqual([]);
});

test('what is noted of a target stays while anything may write there', async () => {
  const { downloads, forgotten, letGo, start } = open();
  start();
  // The download is still running, so the request is passed over and not kept for later.
  await downloads.forgetTargets(['a']);
  expect(forgotten).toEqual([]);

  void downloads.cancel('a');
  const isForgotten = downloads.forgetTargets(['a']);
  // The turn shows that forgetting really waits for the stop, not just for the next promise
  // callback.
  await turn();
  expect(forgotten).toEqual([]);
  letGo(true);
  await isForgotten;
  expect(forgotten).toEqual(['a']);
});
