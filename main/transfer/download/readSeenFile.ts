import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { onlyOrdinaryFile } from '../../../engine';
import type { CheckpointFile } from './DownloadRecord';
import { sameFileMark } from './fileMarks';

/** Reads the very file that was looked at. Answers nothing when it has changed since. */
export async function readSeenFile<Answer>(
  { filePath, version }: CheckpointFile,
  work: (handle: FileHandle) => Promise<Answer>,
): Promise<Answer | undefined> {
  const handle = await open(filePath, constants.O_RDONLY | onlyOrdinaryFile);
  try {
    const opened = await handle.stat({ bigint: true });
    return opened.isFile() && sameFileMark(version, opened, 'handle') ? await work(handle) : undefined;
  } finally {
    await handle.close();
  }
}

/** False when the file ends before the buffer is full. */
export async function readFully(handle: FileHandle, buffer: Buffer, position: number): Promise<boolean> {
  for (let filled = 0; filled < buffer.length; ) {
    const { bytesRead } = await handle.read(buffer, filled, buffer.length - filled, position + filled);
    if (bytesRead === 0) return false;
    filled += bytesRead;
  }
  return true;
}
