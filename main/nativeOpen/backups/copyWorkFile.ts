import { constants } from 'node:fs';
import { chmod, copyFile, lstat, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { flush } from '../../storage/flush';
import { type FileVersion, fileVersionOf, sameFileVersion } from '../records/fileVersion';

const mayPass = ['EAGAIN', 'EBUSY', 'EACCES', 'EPERM', 'ENOENT'];

/** Editors lock files, and replace them while they save. */
const retryDelays = [250, 500, 1000, 2000];

const failure = (code: string, message: string) => Object.assign(new Error(message), { code });

interface CopiedVersion {
  version: FileVersion;
  sha1: string;
}

/**
 * Copies a file that an editor may be writing, and answers what the copy is: one whole version, on the disk. `find` is
 * asked anew for each try.
 */
export async function copyWorkFile(
  find: () => string | undefined,
  target: string,
  sha1OfFile: (file: string) => Promise<string>,
): Promise<CopiedVersion> {
  for (const delay of retryDelays) {
    try {
      return await copyOnce(find(), target, sha1OfFile);
    } catch (error) {
      if (!mayPass.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    }
    await wait(delay);
  }
  return copyOnce(find(), target, sha1OfFile);
}

async function copyOnce(
  source: string | undefined,
  target: string,
  sha1OfFile: (file: string) => Promise<string>,
): Promise<CopiedVersion> {
  if (!source) throw failure('ENOENT', 'Edit source unavailable');
  // Few editors do it, and after a power cut what is left of the file would pass for a later edit.
  await flush(source);
  const version = fileVersionOf(await lstat(source));
  // The copy of a protected file is protected, too: the next try could not write it.
  await rm(target, { force: true });
  // At once: as long as the source stays the same, its hash is that of the copy.
  const hashing = sha1OfFile(source);
  const copying = copyOnDisk(source, target);
  // Nothing of this try may still be writing when the next one begins.
  await Promise.allSettled([hashing, copying]);
  const [sha1] = await Promise.all([hashing, copying]);
  if (!sameFileVersion(version, fileVersionOf(await lstat(source))))
    throw failure('EAGAIN', 'Edit changed while making a backup');
  return { version, sha1 };
}

async function copyOnDisk(source: string, target: string): Promise<void> {
  await copyFile(source, target, constants.COPYFILE_FICLONE);
  await chmod(target, 0o600);
  await flush(target);
}
