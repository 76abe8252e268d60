import { constants } from 'node:fs';
import { chmod, copyFile, lstat, open, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { type FileVersion, fileVersionOf, sameFileVersion } from './fileVersion';

const mayPass = ['EAGAIN', 'EBUSY', 'EACCES', 'EPERM', 'ENOENT'];

/** Editors lock files, and replace them while they save. */
const retryDelays = [250, 500, 1000, 2000];

const failure = (code: string, message: string) => Object.assign(new Error(message), { code });

/**
 * Copies a file that an editor may be writing, and answers the version of which `target` is a whole copy on the disk.
 * `find` is asked anew for each try.
 */
export async function copyWorkFile(find: () => string | undefined, target: string): Promise<FileVersion> {
  const version = await copyWhole(find, target);
  await chmod(target, 0o600);
  const copy = await open(target, 'r+');
  try {
    await copy.sync();
  } finally {
    await copy.close();
  }
  return version;
}

async function copyWhole(find: () => string | undefined, target: string): Promise<FileVersion> {
  for (const delay of retryDelays) {
    try {
      return await copyOnce(find(), target);
    } catch (error) {
      if (!mayPass.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    }
    await wait(delay);
  }
  return copyOnce(find(), target);
}

async function copyOnce(source: string | undefined, target: string): Promise<FileVersion> {
  if (!source) throw failure('ENOENT', 'Edit source unavailable');
  const before = fileVersionOf(await lstat(source));
  // The copy of a protected file is protected, too: the next try could not write it.
  await rm(target, { force: true });
  await copyFile(source, target, constants.COPYFILE_FICLONE);
  if (!sameFileVersion(before, fileVersionOf(await lstat(source))))
    throw failure('EAGAIN', 'Edit changed while making a backup');
  return before;
}
