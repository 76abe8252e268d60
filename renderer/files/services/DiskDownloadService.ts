import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink, PackDownloadInfo } from '../../../common/downloadLink';
import { createServiceToken } from '../../foundation/container/ServiceContainer';

/** What a download needs to know of an item. */
export type DownloadItem = Pick<DiskItem, 'key' | 'parentKey' | 'name' | 'isDir'>;

/** Where the links come from. */
export type DownloadSource =
  | { type: 'disk' }
  | { type: 'shareDir'; owner: { shareRootDirUin: string; shareRootDirKey: string } }
  | { type: 'protocol'; context: { fileOwner: string; pwd: string; shareKey: string } };

export interface DiskDownloadService {
  fetchDownloadInfo(
    items: readonly DownloadItem[],
    source?: DownloadSource,
    downloadType?: number,
    onProgress?: (done: number, total: number) => void,
  ): Promise<{ fileList: DownloadLink[] }>;
  fetchPackDownloadInfo(items: readonly DownloadItem[]): Promise<PackDownloadInfo>;
}

export const diskDownloadServiceToken = createServiceToken<DiskDownloadService>('DiskDownloadService');
