import { createServiceToken } from '../../foundation/container/ServiceContainer';
import type { RecycleItem } from '../records';

export interface DiskRecycleService {
  loadRecycleList(): Promise<RecycleItem[]>;
  refreshRecycleList(): Promise<RecycleItem[]>;
  loadMoreRecycleList(): Promise<RecycleItem[]>;
  loadAllRecycleList(): Promise<RecycleItem[]>;
  restoreItems(items: RecycleItem[], onProgress?: (done: number, total: number) => void): Promise<void>;
  removeItems(items: RecycleItem[], onProgress?: (done: number, total: number) => void): Promise<void>;
  clearAllRecycle(): Promise<void>;
}

export const diskRecycleServiceToken = createServiceToken<DiskRecycleService>('DiskRecycleService');
