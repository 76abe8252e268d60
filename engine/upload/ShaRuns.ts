import type { HostLine } from '../HostLine';
import type { HashThreads } from '../hash/HashThreads';
import type { UploadCallbacks } from '../types';

const unreadable = 40001;

/** Hashes files before they are uploaded: all that are asked for, at once. */
export class ShaRuns {
  private readonly running = new Map<string, AbortController>();

  constructor(
    private readonly threads: HashThreads,
    private readonly host: Pick<UploadCallbacks, 'onCalcShaProgress' | 'onCalcShaFinish'>,
    private readonly line: HostLine,
  ) {}

  start(fileId: string, blockSize: number, path: string): void {
    this.stop(fileId);
    const run = new AbortController();
    this.running.set(fileId, run);
    void this.hash(fileId, blockSize, path, run);
  }

  stop(fileId: string): void {
    this.running.get(fileId)?.abort();
    this.running.delete(fileId);
  }

  end(): void {
    for (const fileId of [...this.running.keys()]) this.stop(fileId);
  }

  private async hash(fileId: string, blockSize: number, path: string, run: AbortController): Promise<void> {
    const tell = (message: () => void) =>
      this.line.tell(() => {
        if (this.running.get(fileId) === run) message();
      });
    const finish = await this.threads
      .hashFile(path, {
        blockSize,
        signal: run.signal,
        onProgress: (calcedSize, totalSize) =>
          tell(() => this.host.onCalcShaProgress({ fileId, totalSize, calcedSize })),
      })
      .then(
        ({ shas, size, version }) => ({ fileId, retCode: 0, shas, fileSize: size, version }),
        () => ({ fileId, retCode: unreadable, shas: [], fileSize: 0 }),
      );
    tell(() => {
      this.running.delete(fileId);
      this.host.onCalcShaFinish(finish);
    });
  }
}
