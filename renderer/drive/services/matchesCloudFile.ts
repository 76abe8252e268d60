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

/** Whether the file still lies where it was, under its name. Fails when that can't be told. */
export async function matchesCloudFile(
  reader: FolderReader,
  place: CloudFilePlace,
  top: TopFolders,
): Promise<boolean> {
  const isInMain = place.pdirKey === top.mainDirKey || place.pdirKey === top.rootDirKey;
  try {
    return await (isInMain ? matchesInMain(reader, place, top) : matchesInFolder(reader, place));
  } catch (cause) {
    if (!isInMain && isGone(cause)) return false;
    const message = translate('无法核对本地编辑回传目标');
    throw new DiskError({ code: 'disk/native_edit_target_check_failed', message, cause });
  }
}

async function matchesInMain(
  reader: FolderReader,
  { pdirKey, fileId, fileName }: CloudFilePlace,
  { mainDirKey, rootDirKey }: TopFolders,
): Promise<boolean> {
  if (!mainDirKey) throw new Error('Missing cloud directory key');
  const file = await findItem(reader, mainDirKey, fileId);
  if (!file || file.isDir || file.name !== fileName) return false;
  if (pdirKey === rootDirKey && file.parentKey === mainDirKey) {
    throw new Error('Main view did not confirm the physical file parent');
  }
  return file.parentKey === pdirKey || file.parentKey === rootDirKey;
}

async function matchesInFolder(
  reader: FolderReader,
  { pdirKey, ppdirKey, fileId, fileName }: CloudFilePlace,
): Promise<boolean> {
  if (!pdirKey) throw new Error('Missing cloud directory key');
  const path = await reader.getBreadcrumb(pdirKey);
  const folder = path.at(-1);
  if (folder?.key !== pdirKey || !folder.name) {
    throw new Error('Cloud directory is missing from its breadcrumb');
  }
  if (ppdirKey) {
    const parent = path.at(-2);
    if (!parent) throw new Error('Cloud directory parent is missing from its breadcrumb');
    if (parent.key !== ppdirKey) return false;
  }
  const file = await findItem(reader, pdirKey, fileId, folder.name);
  return file !== undefined && !file.isDir && file.name === fileName && file.parentKey === pdirKey;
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
  }
  throw new Error('Cloud file lookup did not complete');
}
