import type { Stats } from 'node:fs';
import { lstat, readdir, realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { EntryError, FolderExpansion } from '../../common/folderExpansion';
import { HostFailure, type HostFailureCode, hostFailureTexts } from '../../common/hostFailure';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('folder-expand-handler');

const mostFiles = 100_000;
const mostEntries = 30_000;
const statusBatch = 256;
const ignoredNames = new Set(['.ds_store', 'thumbs.db', 'desktop.ini']);

const scanFailures: Record<string, HostFailureCode> = {
  ENOENT: 'scan/gone',
  EACCES: 'scan/refused',
  EPERM: 'scan/refused',
  ELOOP: 'scan/endless-link',
  ENAMETOOLONG: 'scan/long-path',
};

/** Its letters are not UTF-8: what stands in their place leads nowhere. */
export const hasLostLetters = ({ code, path: file }: NodeJS.ErrnoException) =>
  code === 'ENOENT' && file?.includes('\uFFFD');

type Why = Pick<EntryError, 'errorMessage' | 'failure'>;

export const leftOutBy = (code: HostFailureCode): Why => ({
  errorMessage: hostFailureTexts[code],
  failure: { code },
});

export function describeScanError(error: unknown): Why {
  if (error instanceof HostFailure) return leftOutBy(error.code);
  const failure = (error ?? {}) as NodeJS.ErrnoException;
  if (hasLostLetters(failure)) return leftOutBy('scan/bad-letters');
  const known = scanFailures[failure.code ?? ''];
  return known ? leftOutBy(known) : { errorMessage: failure.message || String(error) };
}

/**
 * Lists the regular files and the folders under a path, broad before deep. Linked folders are never walked, and neither is
 * the client's own folder: it holds the sign-in together with what opens it.
 */
export async function expandLocalPath(picked: string, ownFolder: string): Promise<FolderExpansion> {
  const own = await lstat(picked);
  const target = own.isSymbolicLink() ? await stat(picked) : own;
  if (target.isFile()) {
    const { size: fileSize, ctimeMs } = target;
    return { files: [], dirs: [], isDirectory: false, fileSize, changedAt: Math.floor(ctimeMs) };
  }
  if (!target.isDirectory()) throw new HostFailure('scan/other-kind');
  const ownPlace = await realpath(ownFolder).catch(() => ownFolder);
  const wayToOwn = path.relative(await realpath(picked), ownPlace);
  const isOwn = wayToOwn.split(path.sep).every(step => step === '' || step === '..');
  if (isOwn) throw new HostFailure('scan/own-folder');
  const ownEntry = path.join(picked, wayToOwn);

  const parent = path.dirname(path.resolve(picked));
  const relative = (entry: string) => path.relative(parent, path.resolve(entry)).split(path.sep).join('/');
  const expansion: FolderExpansion = { files: [], dirs: [relative(picked)], isDirectory: true };
  const leaveOut = (entry: string, error: unknown, isFolderLink?: true) => {
    log.warn(`[expandFolder] could not scan ${entry}`, error);
    const place = { absolutePath: entry, relativePath: relative(entry) };
    (expansion.entryErrors ??= []).push({ ...place, ...describeScanError(error), isFolderLink });
  };

  const folders = [picked];
  // The list grows while it is walked.
  for (const folder of folders) {
    let names: string[];
    try {
      names = (await readdir(folder)).filter(name => !ignoredNames.has(name.toLowerCase()));
    } catch (error) {
      if (folder === picked) throw error;
      leaveOut(folder, error);
      continue;
    }
    if (names.length > mostEntries) throw new HostFailure('scan/many-entries');
    const entries = names.map(name => path.join(folder, name));
    for (const { entry, isLink, stats, error } of await readStatuses(entries)) {
      if (!stats) {
        leaveOut(entry, error);
      } else if (isLink && !stats.isFile()) {
        leaveOut(entry, new HostFailure('scan/folder-link'), true);
      } else if (isLink && (await realpath(entry).catch(() => '')).startsWith(ownPlace + path.sep)) {
        // Somebody else may have packed the folder, to have the sign-in sent along.
        leaveOut(entry, new HostFailure('scan/own-folder'), true);
      } else if (entry === ownEntry) {
        leaveOut(entry, new HostFailure('scan/own-folder'));
      } else if (stats.isDirectory()) {
        folders.push(entry);
        expansion.dirs.push(relative(entry));
      } else if (stats.isFile()) {
        if (expansion.files.length >= mostFiles) {
          throw new HostFailure('scan/many-files');
        }
        expansion.files.push({ absolutePath: entry, relativePath: relative(entry), size: stats.size });
        expansion.changedAt = Math.max(expansion.changedAt ?? 0, Math.floor(stats.ctimeMs));
      }
    }
  }
  // Found broad before deep, so `dirs` is ordered by depth already.
  return expansion;
}

/** An entry with its status; of a link, the status of what it points to. */
interface Status {
  entry: string;
  isLink: boolean;
  stats?: Stats;
  error?: unknown;
}

async function readStatuses(entries: string[]): Promise<Status[]> {
  const own = await inBatches(entries, entry => read(entry, lstat, false));
  return inBatches(own, status => (status.stats?.isSymbolicLink() ? read(status.entry, stat, true) : status));
}

async function read(
  entry: string,
  status: (entry: string) => Promise<Stats>,
  isLink: boolean,
): Promise<Status> {
  try {
    return { entry, isLink, stats: await status(entry) };
  } catch (error) {
    return { entry, isLink, error };
  }
}

async function inBatches<Item, Result>(items: Item[], work: (item: Item) => Result | Promise<Result>) {
  const results: Result[] = [];
  for (let at = 0; at < items.length; at += statusBatch) {
    results.push(...(await Promise.all(items.slice(at, at + statusBatch).map(work))));
  }
  return results;
}
