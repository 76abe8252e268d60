import type { FolderExpansion } from '../../../common/folderExpansion';
import { maskFileName } from '../../../common/maskFileName';
import type { TransferScene } from '../../../common/transferAttempts';
import { localBaseName } from '../model/localPaths';
import type { UploadIntent } from '../model/records';

/** The name that a file gets in the cloud. An edited copy has one of its own on the disk. */
export const uploadFileNameOf = (intent: UploadIntent, path: string, isWindows: boolean): string =>
  (intent.nativeEditFileId && intent.targetPath) || localBaseName(path, isWindows);

type Purpose = Pick<UploadIntent, 'safeToken' | 'wasSafeBox'>;

export const isForSafeBox = ({ safeToken, wasSafeBox }: Purpose): boolean => Boolean(safeToken || wasSafeBox);

/** What the list shows: names of the safe box are nobody else's business. */
export const displayNameOf = (purpose: Purpose, fileName: string): string =>
  isForSafeBox(purpose) ? maskFileName(fileName) : fileName;

export function classifyUploadScene(intent: UploadIntent, isInFolder: boolean): TransferScene {
  const { origin, nativeEditFileId, imageOnly } = intent;
  if (isForSafeBox(intent) || origin === 'safebox') return 'safebox';
  if (origin === 'native_edit' || nativeEditFileId) return 'native_edit';
  if (isInFolder) return 'folder';
  return imageOnly || origin === 'album_photo' ? 'album_photo' : 'normal';
}

export const isPicture = (path: string): boolean =>
  /\.(jpe?g|png|gif|webp|bmp|svg|hei[cf]|ico|tiff?)$/i.test(path);

/** With "/" between them; empty parts are left out. */
export const joinRelative = (...parts: string[]): string => parts.filter(Boolean).join('/');
export const folderOf = (relativePath: string): string =>
  relativePath.slice(0, Math.max(0, relativePath.lastIndexOf('/')));

/** The folders that no file will have made. */
export function leafEmptyDirs({ dirs, files, entryErrors = [] }: FolderExpansion): string[] {
  const needed = new Set<string>();
  const need = (path: string) => {
    for (let folder = path; folder && !needed.has(folder); folder = folderOf(folder)) needed.add(folder);
  };
  for (const { relativePath } of [...files, ...entryErrors]) need(relativePath);
  for (const dir of dirs) need(folderOf(dir));
  return dirs.filter(dir => !needed.has(dir));
}
