import type { Stats } from 'node:fs';
import { lstat, readdir, realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { FolderExpansion } from '../../common/folderExpansion';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('folder-expand-handler');

const mostFiles = 100_000;
const mostEntries = 30_000;
const statusBatch = 256;
const ignoredNames = new Set(['.ds_store', 'thumbs.db', 'desktop.ini']);

const ownFolderError = 'Harbel 自己的数据文件夹不会上传，其中的单个文件可以';

const scanErrors: Record<string, string> = {
  ENOENT: '文件不存在或快捷方式/软链接已失效',
  EACCES: '没有读取权限，无法上传',
  EPERM: '没有读取权限，无法上传',
  ELOOP: '符号链接存在循环引用，无法上传',
  ENAMETOOLONG: '文件路径过长，无法读取',
};

/** Its letters are not UTF-8: what stands in their place leads nowhere. */
export const hasLostLetters = ({ code, path: file }: NodeJS.ErrnoException) =>
  code === 'ENOENT' && file?.includes('\uFFFD');

export function describeScanError(error: unknown): string {
  const failure = (error ?? {}) as NodeJS.ErrnoException;
  if (hasLostLetters(failure)) return '文件名的编码无法识别，请重命名后重试';
  const { code, message } = failure;
  return (code && scanErrors[code]) || message || String(error);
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
  if (!target.isDirectory()) throw new Error('所选路径不是普通文件或文件夹');
  const ownPlace = await realpath(ownFolder).catch(() => ownFolder);
  const wayToOwn = path.relative(await realpath(picked), ownPlace);
  const isOwn = wayToOwn.split(path.sep).every(step => step === '' || step === '..');
  if (isOwn) throw new Error(ownFolderError);
  const ownEntry = path.join(picked, wayToOwn);

  const parent = path.dirname(path.resolve(picked));
  const relative = (entry: string) => path.relative(parent, path.resolve(entry)).split(path.sep).join('/');
  const expansion: FolderExpansion = { files: [], dirs: [relative(picked)], isDirectory: true };
  const leaveOut = (
    entry: string,
    errorMessage: string,
    { error = errorMessage, isFolderLink }: { error?: unknown; isFolderLink?: true } = {},
  ) => {
    log.warn(`[expandFolder] could not scan ${entry}`, error);
    const place = { absolutePath: entry, relativePath: relative(entry) };
    (expansion.entryErrors ??= []).push({ ...place, errorMessage, isFolderLink });
  };

  const folders = [picked];
  // The list grows while it is walked.
  for (const folder of folders) {
    let names: string[];
    try {
      names = (await readdir(folder)).filter(name => !ignoredNames.has(name.toLowerCase()));
    } catch (error) {
      if (folder === picked) throw error;
      leaveOut(folder, describeScanError(error), { error });
      continue;
    }
    if (names.length > mostEntries) throw new Error('子文件夹中包含超过 30000 个条目，请分批操作');
    const entries = names.map(name => path.join(folder, name));
    for (const { entry, isLink, stats, error } of await readStatuses(entries)) {
      if (!stats) {
        leaveOut(entry, describeScanError(error), { error });
      } else if (isLink && !stats.isFile()) {
        leaveOut(entry, '文件夹链接未自动上传，可点击重试上传其内容', { isFolderLink: true });
      } else if (isLink && (await realpath(entry).catch(() => '')).startsWith(ownPlace + path.sep)) {
        // Somebody else may have packed the folder, to have the sign-in sent along.
        leaveOut(entry, ownFolderError, { isFolderLink: true });
      } else if (entry === ownEntry) {
        leaveOut(entry, ownFolderError);
      } else if (stats.isDirectory()) {
        folders.push(entry);
        expansion.dirs.push(relative(entry));
      } else if (stats.isFile()) {
        if (expansion.files.length >= mostFiles) {
          throw new Error('文件夹中包含超过 100000 个文件，请分批操作');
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
