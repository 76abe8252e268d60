import type { DiskItem } from '../../common/diskItem';
import { onlineDocKindOf } from '../foundation/helpers/fileTypes';
import type { SearchHit } from './records';

export const searchHitToDiskItem = (hit: SearchHit): DiskItem => ({
  key: hit.key,
  parentKey: hit.parentKey,
  grandParentKey: hit.grandParentKey,
  name: hit.name,
  isDir: hit.type === 'dir',
  size: hit.size,
  modifyTime: hit.modifyTime,
  fileType: hit.valdrenDocsUrl ? onlineDocKindOf(hit.valdrenDocsUrl) : hit.fileType,
  thumbUrl: hit.thumbUrl,
});
