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
export interface LibraryFile {
  fileId: string;
  filename: string;
  size: number;
  ctime: number;
  mtime: number;
  pdirKey: string;
  ppdirKey: string;
  starTime?: number;
  signature: string;
  thumbUrl?: string;
  singer?: string;
  album?: string;
  takeTime?: number;
  valdrenDocsUrl?: string;
}

export type CollectionKind =
  'text' | 'link' | 'gallery' | 'audio' | 'video' | 'file' | 'location' | 'richMedia' | 'unknown';

export interface CollectionItem {
  id: string;
  kind: CollectionKind;
  title: string;
  size: number;
  uri?: string;
  thumbUrl?: string;
  durationMs?: number;
  collectTime: number;
  modifyTime: number;
}

export interface SearchHit {
  type: 'file' | 'dir' | 'note';
  key: string;
  name: string;
  parentKey: string;
  grandParentKey?: string;
  size: number;
  modifyTime: number;
  fileType?: string;
  highlights: string[];
  thumbUrl?: string;
  valdrenDocsUrl?: string;
  summary?: string;
  highlightSummary?: string;
}
