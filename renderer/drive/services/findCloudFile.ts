import type { DiskItem } from '../../../common/diskItem';
import { translate } from '../../foundation/i18n/i18n';
import { DiskError } from '../api/DiskError';
import { isGone } from '../api/isGone';
import type { DirPage } from '../records';

/** A file that was opened for editing, as it was then. */
export interface CloudFilePlace {
  pdirKey: string;
  ppdirKey?: string;
  fileId: string;
  fileName: string;
}

/** The account's two topmost folders. Files in either show up in the main one. They can be the same. */
export interface TopFolders {
  mainDirKey: string;
  rootDirKey: string;
}

export interface FolderReader {
  getBreadcrumb(dirKey: string): Promise<{ key: string; name: string }[]>;
  listDirPage(dirKey: string, cursor: string, count: number, dirName?: string): Promise<DirPage>;
}

const pageSize = 500;

/** The file as it is now, if it still lies where it was, under its name. Fails when that can't be told. */
export async function findCloudFile(
  reader: FolderReader,
  place: CloudFilePlace,
  top: TopFolders,
): Promise<DiskItem | undefined> {
  const isInMain = place.pdirKey === top.mainDirKey || place.pdirKey === top.rootDirKey;
  try {
    return await (isInMain ? findInMain(reader, place, top) : findInFolder(reader, place));
  } catch (cause) {
    if (!isInMain && isGone(cause)) return undefined;
    const message = translate('无法核对本地编辑回传目标');
    throw new DiskError({ code: 'disk/native_edit_target_check_failed', message, cause });
  }
}

async function findInMain(
  reader: FolderReader,
  { pdirKey, fileId, fileName }: CloudFilePlace,
  { mainDirKey, rootDirKey }: TopFolders,
): Promise<DiskItem | undefined> {
  if (!mainDirKey) throw new Error('Missing cloud directory key');
  const file = await findItem(reader, mainDirKey, fileId);
  if (!file || file.isDir || file.name !== fileName) return undefined;
  if (pdirKey !== mainDirKey && file.parentKey === mainDirKey) {
    throw new Error('Main view did not confirm the physical file parent');
  }
  return file.parentKey === pdirKey || file.parentKey === rootDirKey ? file : undefined;
}

async function findInFolder(
  reader: FolderReader,
  { pdirKey, ppdirKey, fileId, fileName }: CloudFilePlace,
): Promise<DiskItem | undefined> {
  if (!pdirKey) throw new Error('Missing cloud directory key');
  const path = await reader.getBreadcrumb(pdirKey);
  const folder = path.at(-1);
  if (folder?.key !== pdirKey || !folder.name) {
    throw new Error('Cloud directory is missing from its breadcrumb');
  }
  if (ppdirKey) {
    const parent = path.at(-2);
    if (!parent) throw new Error('Cloud directory parent is missing from its breadcrumb');
    if (parent.key !== ppdirKey) return undefined;
  }
  const file = await findItem(reader, pdirKey, fileId, folder.name);
  const isSame = file && !file.isDir && file.name === fileName && file.parentKey === pdirKey;
  return isSame ? file : undefined;
}

/** Begins anew once when the folder changes meanwhile. */
async function findItem(reader: FolderReader, dirKey: string, key: string, dirName?: string) {
  let hasRestarted = false;
  const seen = new Set<string>();
  for (let cursor = ''; !seen.has(cursor); ) {
    seen.add(cursor);
    const page = await reader.listDirPage(dirKey, cursor, pageSize, dirName);
    if (page.overflow) {
      if (hasRestarted) break;
      hasRestarted = true;
      seen.clear();
      cursor = '';
      continue;
    }
    const item = page.items.find(other => other.key === key);
    if (item || !page.hasMore) return item;
    cursor = page.nextVersion;
    if (page.isEndUntold && seen.has(cursor)) return undefined;
  }
  throw new Error('Cloud file lookup did not complete');
}
