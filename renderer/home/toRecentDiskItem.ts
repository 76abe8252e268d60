import { type DiskItem, unknownSize } from '../../common/diskItem';
import type { RecentFeedItem } from '../feed/records';
import { extOfName, onlineDocKindOf } from '../foundation/helpers/fileTypes';

/** The same entry stays the same item, so that its row isn't drawn again. */
const itemsOfEntries = new WeakMap<RecentFeedItem, DiskItem>();

/** The file or folder as the drive knows it, for whatever is done with it. */
export function toRecentDiskItem(entry: RecentFeedItem): DiskItem {
  const item = itemsOfEntries.get(entry) ?? itemOf(entry);
  itemsOfEntries.set(entry, item);
  return item;
}

const itemOf = (entry: RecentFeedItem): DiskItem => ({
  key: entry.entryId,
  parentKey: entry.pdirKey ?? '',
  grandParentKey: entry.ppdirKey,
  name: entry.name,
  isDir: entry.kind === 'dir',
  size: entry.size ?? (entry.kind === 'dir' ? 0 : unknownSize),
  modifyTime: entry.mtime,
  fileType: entry.valdrenDocsUrl ? onlineDocKindOf(entry.valdrenDocsUrl) : extOfName(entry.name),
  thumbUrl: entry.thumbUrl,
});
