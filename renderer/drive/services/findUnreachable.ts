import type { PlacedItem } from '../../../common/nativeOpen';
import type { DiskApi } from '../api/DiskApi';
import { isGone } from '../api/isGone';
import { batchesOf } from './batches';
import { notInBin } from './binPages';

/** As many as downloads ask for. What a service leaves out of a longer answer would pass for gone. */
const linksAtOnce = 10;

/** Those that lie nowhere in the drive, nor in its bin. Fails when that can't be told. */
export async function findUnreachable<Item extends PlacedItem>(
  api: Pick<DiskApi, 'listRecycle' | 'getDownloadInfo' | 'getBreadcrumb'>,
  items: readonly Item[],
): Promise<Item[]> {
  const missing = new Map(items.map(item => [item.key, item]));
  const files = [...missing.values()].filter(({ isDir }) => !isDir);
  for (const batch of batchesOf(files, linksAtOnce)) {
    const asked = batch.map(({ key, name, parentKey }) => ({ fileId: key, fileName: name, parentKey }));
    const { fileList } = await api.getDownloadInfo({ files: asked });
    for (const { fileId, downloadUrl } of fileList) if (downloadUrl) missing.delete(fileId);
  }
  for (const { key, isDir } of [...missing.values()]) {
    if (isDir && !(await isFolderGone(api, key))) missing.delete(key);
  }
  if (!missing.size) return [];
  // The bin comes last: it may have many pages, and most of what leaves a folder has only moved.
  return notInBin(api, [...missing.values()]);
}

const isFolderGone = (api: Pick<DiskApi, 'getBreadcrumb'>, key: string): Promise<boolean> =>
  api.getBreadcrumb(key).then(
    () => false,
    error => {
      if (isGone(error)) return true;
      throw error;
    },
  );
