import { RequestProtocolError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { DiskError } from '../api/DiskError';
import type { DirPage } from './DiskService';

/** A file that was opened for editing, as it was then. */
export interface CloudFilePlace {
  pdirKey: string;
  ppdirKey?: string;
  fileId: string;
  fileName: string;
}

/** The account's two topmost folders. Files in either show up in the main one. */
export interface TopFolders {
  mainDirKey: string;
  rootDirKey: string;
}

export interface FolderReader {
  getBreadcrumb(dirKey: string): Promise<{ key: string; name: string }[]>;
  listDirPage(dirKey: string, cursor: string, count: number, dirName?: string): Promise<DirPage>;
}

const pageSize = 500;
const mostPages = 60;
/** The folder or the file is gone. */
const goneCodes = [1019, 1020, 1119, 1120, 1121, 210104, -44462];

const isGone = (error: unknown) => error instanceof RequestProtocolError && goneCodes.includes(error.ret);

/** Whether the file still lies where it was, under its name. Fails when that can't be told. */
export async function matchesCloudFile(
  reader: FolderReader,
  place: CloudFilePlace,
  top: TopFolders,
): Promise<boolean> {
  try {
    return await findFile(reader, place, top);
  } catch (error) {
    throw new DiskError({
      code: 'disk/native_edit_target_check_failed',
      message: translate('无法核对本地编辑回传目标'),
      cause: error,
    });
  }
}

async function findFile(reader: FolderReader, place: CloudFilePlace, top: TopFolders): Promise<boolean> {
  const { pdirKey } = place;
  const isInMain = pdirKey === top.mainDirKey || pdirKey === top.rootDirKey;
  const listedKey = isInMain ? top.mainDirKey : pdirKey;
  if (!pdirKey || !listedKey) throw new Error('Missing cloud directory key');
  try {
    const dirName = isInMain ? undefined : await nameOfFolder(reader, place);
    return dirName !== false && (await findInFolder(reader, listedKey, dirName, place, top));
  } catch (error) {
    if (!isInMain && isGone(error)) return false;
    throw error;
  }
}

/** False when the folder lies elsewhere now. */
async function nameOfFolder(
  reader: FolderReader,
  { pdirKey, ppdirKey }: CloudFilePlace,
): Promise<string | false> {
  const path = await reader.getBreadcrumb(pdirKey);
  const folder = path.at(-1);
  if (folder?.key !== pdirKey || !folder.name)
    throw new Error('Cloud directory is missing from its breadcrumb');
  if (!ppdirKey) return folder.name;
  const parent = path.at(-2);
  if (!parent) throw new Error('Cloud directory parent is missing from its breadcrumb');
  return parent.key === ppdirKey && folder.name;
}

async function findInFolder(
  reader: FolderReader,
  listedKey: string,
  dirName: string | undefined,
  { pdirKey, fileId, fileName }: CloudFilePlace,
  { mainDirKey, rootDirKey }: TopFolders,
): Promise<boolean> {
  let cursor = '';
  let hasRestarted = false;
  let seen = new Set(['']);
  for (let pages = 0; pages < mostPages; pages++) {
    const page = await reader.listDirPage(listedKey, cursor, pageSize, dirName);
    if (page.overflow) {
      if (hasRestarted) break;
      hasRestarted = true;
      cursor = '';
      seen = new Set(['']);
      pages = -1;
      continue;
    }
    const file = page.items.find(item => item.key === fileId);
    if (file) {
      if (file.isDir || file.name !== fileName) return false;
      if (pdirKey === rootDirKey && file.parentKey === mainDirKey) {
        throw new Error('Main view did not confirm the physical file parent');
      }
      return file.parentKey === pdirKey || (pdirKey === mainDirKey && file.parentKey === rootDirKey);
    }
    if (!page.hasMore) return false;
    cursor = page.nextVersion;
    if (seen.has(cursor)) break;
    seen.add(cursor);
  }
  throw new Error('Cloud file lookup did not complete');
}
