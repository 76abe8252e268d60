import type { DiskItem } from '../../../common/diskItem';
import type { DownloadSource } from '../../drive/services/DiskDownloadService';
import type { DownloadTaskInput } from '../model/records';

/** A task for each, in one folder of this machine. */
export function downloadInputsOf(
  items: readonly DiskItem[],
  savePath: string,
  source?: DownloadSource,
): DownloadTaskInput[] {
  const createdAt = Date.now();
  return items.map((item, index) => ({
    taskId: `dl-${createdAt}-${index}-${item.key}`,
    item,
    savePath,
    source,
    createdAt,
  }));
}
