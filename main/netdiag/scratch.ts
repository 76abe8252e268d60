import { randomFill, randomUUID } from 'node:crypto';
import { mkdir, open, rm, statfs } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';
import { explainError } from './explainError';

const fill = promisify(randomFill);
const largestChunk = 4 * 1024 * 1024;

/** Local files that a test needs for a while. */
export const scratchFiles = {
  /** Of a folder that nobody has made yet. */
  newPath: () => path.join(tmpdir(), `harbel-netdiag-upload-${randomUUID()}`),
  makeDir: (dir: string) => mkdir(dir, { mode: 0o700 }),

  /** Random, so that the service can't know the content. */
  async writeRandomFile(file: string, size: number, signal: AbortSignal): Promise<void> {
    const chunk = Buffer.alloc(Math.min(size, largestChunk));
    const handle = await open(file, 'w');
    try {
      for (let left = size; left > 0; left -= chunk.length) {
        signal.throwIfAborted();
        await fill(chunk);
        await handle.writeFile(chunk.subarray(0, left));
      }
      // Uploads wait for those who may still write to a new file.
      await handle.utimes(0, 0);
    } catch (error) {
      if (signal.aborted) throw error;
      throw new Error(`写入测试文件失败：${explainError(error)}`);
    } finally {
      await handle.close();
    }
  },

  remove: (target: string) => rm(target, { recursive: true, force: true }),

  /** Nothing when the system can't say. */
  async freeBytes(target: string): Promise<number | undefined> {
    try {
      const { bavail, bsize } = await statfs(target);
      return bavail * bsize;
    } catch {
      return undefined;
    }
  },
};
