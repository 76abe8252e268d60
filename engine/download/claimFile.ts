import { constants } from 'node:fs';
import { type FileHandle, lstat, open, rm } from 'node:fs/promises';
import { lockFile } from './lockFile';

export interface ClaimedFile {
  handle: FileHandle;
  inode: bigint;
  bytes: number;
  /** Closes it and lets others have it. */
  release: () => Promise<void>;
}

/** Opens a file that one engine at a time may write, or makes it. Fails with EBUSY while another one has it. */
export async function claimFile(name: string): Promise<ClaimedFile> {
  for (;;) {
    const handle = await openOrCreate(name);
    if (!handle) continue;
    const claimed = await claim(name, handle);
    if (claimed) return claimed;
  }
}

async function claim(name: string, handle: FileHandle): Promise<ClaimedFile | undefined> {
  let unlock = async () => {};
  try {
    const about = await handle.stat({ bigint: true });
    if (!about.isFile()) throw Object.assign(new Error('EEXIST: not a file, open'), { code: 'EEXIST' });
    unlock = await lockFile(about);
    // Its last owner may have finished it meanwhile.
    const named = await lstat(name, { bigint: true }).catch(() => undefined);
    if (named?.ino === about.ino && named.nlink === 1n) {
      const release = async () => {
        await handle.close();
        await unlock();
      };
      return { handle, inode: about.ino, bytes: Number(about.size), release };
    }
    // With a second name it is a finished file: only this name may go.
    if (named?.ino === about.ino) await rm(name, { force: true });
  } catch (error) {
    await handle.close();
    await unlock();
    throw error;
  }
  await handle.close();
  await unlock();
  return undefined;
}

/** Nothing when others are making it or taking it away at this moment. */
async function openOrCreate(name: string): Promise<FileHandle | undefined> {
  try {
    return await open(name, constants.O_RDWR | constants.O_NOFOLLOW);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
  }
  try {
    return await open(name, 'wx+');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    return undefined;
  }
}
