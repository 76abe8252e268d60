import { constants, linkSync } from 'node:fs';
import { copyFile, readdir } from 'node:fs/promises';
import path from 'node:path';
import { recoveryPrefix } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import { lookAt } from './checkpointFiles';
import type { DownloadRecord } from './DownloadRecord';
import { fullFileStamp } from './fileMarks';
import { removeMismatchedOutput } from './removeMismatchedOutput';

const log = createMainLogger('download-service');

/** The files that downloads have replaced, until the new ones have passed their check. */
export class ReplacedOriginals {
  /** `remove` takes one away from where the engine keeps it. */
  constructor(private readonly remove: (recoveryPath: string) => Promise<void>) {}

  /** An earlier run may have been ended before it could check what has replaced the original. */
  async find(record: DownloadRecord): Promise<void> {
    const { originalStamp, targetPath } = record;
    if (record.recoveryPath !== undefined || originalStamp === undefined) return;
    const directory = path.dirname(targetPath);
    const folders = (await readdir(directory)).filter(name => name.startsWith(recoveryPrefix));
    record.recoveryPath = folders
      .map(folder => path.join(directory, folder, path.basename(targetPath)))
      .find(file => {
        const version = lookAt(file);
        return version && fullFileStamp(version) === originalStamp;
      });
  }

  async drop(record: DownloadRecord): Promise<void> {
    const { recoveryPath } = record;
    record.recoveryPath = undefined;
    if (recoveryPath === undefined) return;
    try {
      await this.remove(recoveryPath);
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      log.warn(`[download] could not remove overwritten original: ${code ?? 'remove_recovery_failed'}`);
    }
  }

  /** The download was cancelled before its file was checked: all is as it was before. */
  async undo(record: DownloadRecord): Promise<void> {
    const { targetPath } = record;
    const placedFile = await record.placedFile;
    if (!placedFile) return;
    const { state } = await removeMismatchedOutput(targetPath, placedFile);
    if (state === 'removed' || state === 'quarantined') await this.putBack(record);
  }

  /** Never over a file that is there now. Answers where the original still lies when it can't be put back. */
  async putBack(record: DownloadRecord): Promise<string | undefined> {
    const { recoveryPath, targetPath } = record;
    if (recoveryPath === undefined) return undefined;
    try {
      await placeBeside(recoveryPath, targetPath);
    } catch (error) {
      log.warn('[download] overwrite verification failed, original kept in recovery folder', error);
      record.recoveryPath = undefined;
      return recoveryPath;
    }
    await this.drop(record);
    return undefined;
  }
}

async function placeBeside(file: string, target: string): Promise<void> {
  try {
    linkSync(file, target);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') throw error;
    await copyFile(file, target, constants.COPYFILE_EXCL);
  }
}
