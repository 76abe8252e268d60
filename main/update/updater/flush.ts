import { closeSync, fsyncSync, openSync } from 'node:fs';

/** What was made, renamed or removed in the folder is so after a power cut, too. */
export function flushFolder(folder: string): void {
  const opened = openSync(folder, 'r');
  try {
    fsyncSync(opened);
  } finally {
    closeSync(opened);
  }
}
