import { open } from 'node:fs/promises';
import { onlyOrdinaryFile } from '../hash/readBack';

/** So much of a file may wait for the disk before it is worth a sync. */
const worthwhile = 64 * 2 ** 20;

/**
 * Has the disk take large files while more of them comes, so that little is left to wait for at their end. One at a time:
 * on a slow disk the others would keep all who want to read or write waiting.
 */
export class EarlySync {
  private isRunning = false;

  /** Answers whether it has begun with the bytes that were written since the last time. */
  begin(file: string, written: number): boolean {
    if (this.isRunning || written < worthwhile) return false;
    this.isRunning = true;
    void sync(file).finally(() => {
      this.isRunning = false;
    });
    return true;
  }
}

/** A failure doesn't count here: the system tells it once more to whoever writes the file. */
async function sync(name: string): Promise<void> {
  try {
    const file = await open(name, onlyOrdinaryFile);
    await file.datasync().finally(() => file.close());
  } catch {}
}
