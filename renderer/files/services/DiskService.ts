import type { DiskItem } from '../../../common/diskItem';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import type { DirSnapshot } from '../records';

/** How many items are done, of how many. */
export type OnProgress = (done: number, total: number) => void;

export type DirSort = DirSnapshot['sort'];

export interface OpenDirOptions {
  dirName?: string;
  /** "recursive" asks the service even when a listing is at hand. */
  strategy?: 'normal' | 'recursive';
  /** The listing must have its thumbnails. */
  getAbstractUrl?: boolean;
}

export interface DiskService {
  openDir(dirKey: string, options?: OpenDirOptions): Promise<DirSnapshot>;
  refreshCurrentDir(dirKey?: string): Promise<void>;
  invalidateDirCaches(dirKeys: readonly string[]): void;
  addItemToCache(dirKey: string, item: DiskItem): void;
  patchCachedItem(dirKey: string, itemKey: string, fields: Partial<DiskItem>): void;
  setSort(sort: DirSort): Promise<void>;
  createFolder(parentKey: string, dirName: string, grandParentKey?: string): Promise<DiskItem>;
  rename(item: DiskItem, newName: string): Promise<DiskItem>;
  move(items: DiskItem[], srcParentKey: string, dstParentKey: string, onProgress?: OnProgress): Promise<void>;
  copy(items: DiskItem[], srcParentKey: string, dstParentKey: string, onProgress?: OnProgress): Promise<void>;
  remove(items: DiskItem[], onProgress?: OnProgress): Promise<void>;
  queryDirContent(dirKey: string): Promise<DiskItem[]>;
  loadSubDirs(dirKey: string): Promise<DiskItem[]>;
  /** From the main folder down to the folder itself. */
  getBreadcrumb(dirKey: string): Promise<{ key: string; name: string }[]>;
  loadDirBatch(parentKey: string, dirKeys: readonly string[]): Promise<DiskItem[]>;
}

export const diskServiceToken = createServiceToken<DiskService>('DiskService');
