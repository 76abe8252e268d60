import type { DiskItem } from '../../../common/diskItem';
import { extOfName, onlineDocKindOf } from '../../foundation/helpers/fileTypes';
import type { ShareDirEntry } from '../records';

/** A file or folder of a group as the drive knows it, for all that is done with it there. */
export interface GroupItem extends DiskItem {
  sharerName: string;
}

/** The same entry stays the same item: a long list that grows isn't put in order again. */
const itemsOfEntries = new WeakMap<ShareDirEntry, GroupItem>();

export function toGroupItem(entry: ShareDirEntry): GroupItem {
  const item = itemsOfEntries.get(entry) ?? itemOf(entry);
  itemsOfEntries.set(entry, item);
  return item;
}

const itemOf = (entry: ShareDirEntry): GroupItem => ({
  key: entry.key,
  parentKey: entry.parentKey,
  grandParentKey: entry.grandParentKey,
  name: entry.name,
  isDir: entry.isDir,
  size: entry.size,
  modifyTime: entry.mtime,
  fileType: entry.valdrenDocsUrl ? onlineDocKindOf(entry.valdrenDocsUrl) : extOfName(entry.name),
  thumbUrl: entry.thumbUrl,
  sharerName: entry.sharerName,
});
