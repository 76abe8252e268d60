import { mkdir, readdir, stat } from 'node:fs/promises';
import path from 'node:path';
import type { DialogFailure, FolderListing } from '../../dialogMessages';

/** Hidden files are left out. */
export async function listFolder(folder: string): Promise<FolderListing> {
  const found = await readdir(folder, { withFileTypes: true });
  const entries = found
    .filter(({ name }) => !name.startsWith('.'))
    .map(async entry => ({
      name: entry.name,
      isFolder: entry.isSymbolicLink() ? await isFolder(path.join(folder, entry.name)) : entry.isDirectory(),
    }));
  return { path: folder, entries: await Promise.all(entries) };
}

export async function isFolder(file: string): Promise<boolean> {
  return stat(file).then(
    about => about.isDirectory(),
    () => false,
  );
}

export async function exists(file: string): Promise<boolean> {
  return stat(file).then(
    () => true,
    () => false,
  );
}

export async function createFolder(folder: string, name: string): Promise<FolderListing> {
  const created = path.join(folder, name);
  await mkdir(created);
  return listFolder(created);
}

export function reasonOf(error: unknown): DialogFailure {
  const reasons: Record<string, DialogFailure> = {
    ENOENT: 'missing',
    ENOTDIR: 'missing',
    EACCES: 'denied',
    EPERM: 'denied',
    EEXIST: 'exists',
  };
  return reasons[(error as NodeJS.ErrnoException).code ?? ''] ?? 'other';
}
