import { statfsSync } from 'node:fs';

/** How much others may still write to the folder's disk. The cloud itself needs some of it, so that is kept back. */
export function diskRoom(folder: string): number {
  const { blocks, bavail, bsize } = statfsSync(folder);
  return Math.max(0, bavail * bsize - Math.min((blocks * bsize) / 100, 256 * 1024 * 1024));
}
