import type { DiskItem } from '../../common/diskItem';

/** One listed folder. */
export interface DirSnapshot {
  dirKey: string;
  items: DiskItem[];
  /** The listing is known to be incomplete. */
  hasMore: boolean;
  /** Others change the folder so often that nobody can say what it holds now. */
  isChanging?: boolean;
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
  /** The service has not called any page the last one yet. It may begin anew behind that. */
  isEndUntold?: boolean;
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

/** One step of the way from the main folder to another. */
export interface DirPathEntry {
  key: string;
  name: string;
}
