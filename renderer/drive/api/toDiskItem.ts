import type { DiskItem } from '../../../common/diskItem';

/** What a listing keeps of an item. Every one has the same fields in the same order, which keeps long lists small. */
export const toDiskItem = (item: DiskItem): DiskItem => ({
  key: item.key,
  parentKey: item.parentKey,
  grandParentKey: item.grandParentKey,
  name: item.name,
  isDir: item.isDir,
  size: item.size,
  modifyTime: item.modifyTime,
  fileType: item.fileType,
  thumbUrl: item.thumbUrl,
  inboxKey: item.inboxKey,
  subDirCount: item.subDirCount,
  version: item.version,
});
