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
  try {
    for (const name of await readdir(directory)) {
      if (!name.startsWith(archivePrefix)) continue;
      const folder = path.join(directory, name);
      const files = await readdir(folder);
      if (!files.every(file => own.includes(file))) continue;
      for (const file of files) await unlink(path.join(folder, file));
      await rmdir(folder);
    }
  } catch (error) {
    log.warn('[download] could not remove old checkpoints:', error);
  }
}
