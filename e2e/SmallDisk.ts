import { execFileSync } from 'node:child_process';
import { appendFileSync, mkdirSync, rmSync, statfsSync } from 'node:fs';
import path from 'node:path';

/** Only root can mount one. */
export const hasSmallDisk = process.getuid?.() === 0;

/** A folder with little room, which can be filled up. */
export class SmallDisk {
  private readonly filler: string;

  constructor(
    private readonly folder: string,
    size = '1m',
  ) {
    this.filler = path.join(folder, 'filler');
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    execFileSync('mount', ['-t', 'tmpfs', '-o', `size=${size},mode=700`, 'none', folder]);
  }

  /** Whatever has become free, too. */
  fill(): void {
    const { bavail, bsize } = statfsSync(this.folder);
    try {
      appendFileSync(this.filler, Buffer.alloc(bavail * bsize));
    } catch (error) {
      // Somebody else has taken the rest.
      if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') throw error;
    }
  }

  makeRoom(): void {
    rmSync(this.filler, { force: true });
  }

  /** Also while it is in use. */
  unmount(): void {
    execFileSync('umount', ['--lazy', this.folder]);
  }
}
