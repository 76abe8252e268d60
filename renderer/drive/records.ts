import type { DiskItem } from '../../common/diskItem';

/** One listed folder. */
export interface DirSnapshot {
  dirKey: string;
  items: DiskItem[];
  /** The listing is known to be incomplete. */
  hasMore: boolean;
  total: number;
  breadcrumb: { key: string; name: string }[];
  sort: { field: string; order: 'asc' | 'desc' };
}

/** One page of a folder, for those who read it on their own. */
export interface DirPage {
  items: DiskItem[];
  hasMore: boolean;
  /** Where the next page begins. */
  nextVersion: string;
  /** The folder has changed; begin anew. */
  overflow: boolean;
}

export interface RecycleItem {
  key: string;
  /** The bin's own key of the entry. */
  recycleKey: string;
  name: string;
  isDir: boolean;
  size: number;
  deleteTime: number;
  /** In seconds since 1970, unlike the other times. */
  expireTime?: number;
  thumbUrl?: string;
  httpsUrl?: string;
  srcParentKey?: string;
}

/** A file of a category view or of the favourites. */

export interface ShareRequest {
  fileList: { pdirKey: string; fileId: string }[];
  dirList: { pdir_key: string; dir_key: string }[];
  shareName: string;
  expiredTime: number;
  sharePwd: string;
}

/** The link just made. */
export interface ShareResult {
  shareKey: string;
  shortUrl: string;
  rawUrl: string;
  shareName: string;
  sharePwd: string;
  thumbUrl: string;
  icon: string;
}

/** One step of the way from the main folder to another. */
export interface DirPathEntry {
  key: string;
  name: string;
}
