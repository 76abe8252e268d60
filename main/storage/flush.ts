import { closeSync, fsyncSync, openSync } from 'node:fs';
import { open } from 'node:fs/promises';

/** What was written into the file, or made, renamed and removed in the folder, is so after a power cut, too. */
export async function flush(fileOrFolder: string): Promise<void> {
  const opened = await open(fileOrFolder);
  try {
    await opened.sync();
  } finally {
    await opened.close();
  }
}

/** For the very end of the client, which waits for nothing. */
export function flushNow(folder: string): void {
  const opened = openSync(folder, 'r');
  try {
    fsyncSync(opened);
  } finally {
    closeSync(opened);
  }
}
