import { readdir, rmdir, unlink } from 'node:fs/promises';
import path from 'node:path';
import { createMainLogger } from '../../log/logger';
import { checkpointPathsOf } from './checkpointFiles';

const log = createMainLogger('download-service');

export const archivePrefix = '.harbel-download-checkpoint-';

/** Takes away what was set aside for a target: it is of no use once the download is done or given up. */
export async function removeArchives(record: { targetPath: string }): Promise<void> {
  const directory = path.dirname(record.targetPath);
  const own = [record.targetPath, ...checkpointPathsOf(record)].map(file => path.basename(file));
  const names = await readdir(directory).catch(() => []);
  for (const name of names.filter(name => name.startsWith(archivePrefix))) {
    try {
      await removeArchive(path.join(directory, name), own);
    } catch (error) {
      // Other downloads tidy up in the same folder.
      const { code } = error as NodeJS.ErrnoException;
      if (code !== 'ENOENT') log.warn(`[download] could not remove old checkpoint: ${code}`);
    }
  }
}

async function removeArchive(folder: string, own: string[]): Promise<void> {
  const files = await readdir(folder);
  // An empty one may be waiting for the files of another download.
  if (!files.length || !files.every(file => own.includes(file))) return;
  for (const file of files) await unlink(path.join(folder, file));
  await rmdir(folder);
}
