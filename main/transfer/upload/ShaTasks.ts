import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import type { HostFailureCode } from '../../../common/hostFailure';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { FileVersion, ShaFinish, ShaProgress, UploadEngine } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { Monitor } from '../../monitor/Monitor';
import { eventWords, mapEngineErrorCode } from '../failures';
import { StallWatchdog } from '../StallWatchdog';
import { markOf } from './contentMark';
import { type LiveTask, LiveTasks } from './LiveTasks';
import { sourceFailure } from './sourceFailure';
import type { UploadOrder } from './uploadOrders';

const log = createMainLogger('upload-service');

/** In ms. Whoever saves a file writes to it more often. */
const longestGap = 500;

/** In ms. Whoever copies a file from a slow drive may wait so long for its next part. */
const longestSlowGap = 3000;

/** In ms. Most files are saved sooner. */
const longestSave = 100;

/** Files whose hashes are wanted. */
export class ShaTasks {
  readonly live = new LiveTasks<LiveTask>();

  constructor(private readonly needs: { engine: UploadEngine; monitor: Monitor }) {}

  create(fileId: string, { filePath, callback }: UploadOrder): void {
    this.live.add({ fileId, filePath, callback, createdAt: performance.now() });
  }

  async start(fileId: string, blockSize: number): Promise<void> {
    const task = this.live.get(fileId);
    if (!task || task.watchdog) return;
    task.watchdog = new StallWatchdog({
      onTimeout: reason =>
        this.fail(
          fileId,
          reason === 'idle' ? TransferErrorCode.WATCHDOG_SHA_IDLE : TransferErrorCode.WATCHDOG_START_TIMEOUT,
          'hash/stalled',
        ),
    });
    await nextTurn();
    if (this.live.get(fileId) !== task) return;
    try {
      this.needs.engine.startCalcSha(fileId, blockSize, task.filePath);
    } catch (error) {
      log.error('[encrypt] startCalcSha failed:', error);
      this.fail(fileId, TransferErrorCode.ENGINE_START_FAILED, 'hash/not-started');
    }
  }

  stop(fileId: string): void {
    if (this.live.release(fileId)) this.cancel(fileId);
  }

  advance({ fileId, calcedSize }: ShaProgress): void {
    const task = this.live.get(fileId);
    if (task) this.live.advance(task, calcedSize, { type: 'process', data: { processed: calcedSize } });
  }

  async finish({ fileId, retCode, shas, fileSize, version }: ShaFinish): Promise<void> {
    const task = this.live.get(fileId);
    if (!task) return;
    const { monitor } = this.needs;
    if (retCode === 0) {
      monitor.recordTransferPerf('upload', 'nativeSha', performance.now() - task.createdAt);
      // By then a file that is still being copied has changed, and its upload notices that.
      const ms = version ? msUntilQuiet(version) : 0;
      if (ms > 0) await wait(ms);
      this.live.end(fileId, {
        type: 'done',
        data: {
          file_sha: shas.at(-1) ?? '',
          file_sha_list: shas,
          file_size: fileSize,
          file_mark: version && markOf(version),
        },
      });
      return;
    }
    log.error(`[encrypt] fail file:${fileId} ret:${retCode}`);
    monitor.countTransferPerf('upload', 'nativeShaFail');
    task.watchdog?.dispose();
    const source = await sourceFailure(task.filePath, retCode);
    this.live.end(fileId, {
      type: 'fail',
      error: {
        ret: mapEngineErrorCode(retCode),
        engineCode: retCode,
        ...source,
        ...eventWords('hash/unreadable'),
      },
    });
  }

  private fail(fileId: string, ret: TransferErrorCode, failure: HostFailureCode): void {
    this.needs.monitor.countTransferPerf('upload', 'nativeShaFail');
    this.cancel(fileId);
    this.live.end(fileId, { type: 'fail', error: { ret, ...eventWords(failure) } });
  }

  private cancel(fileId: string): void {
    try {
      this.needs.engine.stopCalcSha(fileId);
    } catch (error) {
      log.error('[encrypt] stopCalcSha failed:', error);
    }
  }
}

/** Counted from the last write, so that thousands of new files wait together. */
function msUntilQuiet({ size, mtimeNs, ctimeNs, birthtimeNs }: FileVersion): number {
  const [written, changed, born] = [mtimeNs, ctimeNs, birthtimeNs].map(ns => Number(ns / 1_000_000n));
  // Programs may set the time of the last write, also ahead of the clock.
  const last = Math.min(written!, changed!);
  // Whoever copies a file writes whole blocks until its end.
  const mayBeSlow = size % 4096n === 0n || last - born! > longestSave;
  return (mayBeSlow ? longestSlowGap : longestGap) - Math.abs(Date.now() - last);
}
