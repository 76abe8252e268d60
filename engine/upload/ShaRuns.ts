import type { HashThreads } from '../hash/HashThreads';
import type { UploadCallbacks } from '../types';

const unreadable = 40001;

/** Hashes files before they are uploaded: all that are asked for, at once. */
export class ShaRuns {
  private readonly running = new Map<string, AbortController>();

  constructor(
    private readonly threads: HashThreads,
    private readonly host: Pick<UploadCallbacks, 'onCalcShaProgress' | 'onCalcShaFinish'>,
  ) {}

  start(fileId: string, blockSize: number, path: string): void {
    this.stop(fileId);
    const run = new AbortController();
    this.running.set(fileId, run);
    void this.hash(fileId, blockSize, path, run.signal);
  }

  stop(fileId: string): void {
    this.running.get(fileId)?.abort();
    this.running.delete(fileId);
  }

  end(): void {
    for (const fileId of [...this.running.keys()]) this.stop(fileId);
  }

  private async hash(fileId: string, blockSize: number, path: string, signal: AbortSignal): Promise<void> {
    const finish = await this.threads
      .hashFile(path, {
        blockSize,
        signal,
        onProgress: (calcedSize, totalSize) => this.host.onCalcShaProgress({ fileId, totalSize, calcedSize }),
      })
      .then(
        ({ shas, size }) => ({ fileId, retCode: 0, shas, fileSize: size }),
        () => ({ fileId, retCode: unreadable, shas: [], fileSize: 0 }),
      );
    if (signal.aborted) return;
    this.running.delete(fileId);
    this.host.onCalcShaFinish(finish);
  }
}
