import type { DiskItem } from '../../../common/diskItem';
import { extOfItem, type KindSource } from './fileKinds';

export type SortField = 'name' | 'modifyTime' | 'size' | 'type';

export interface SortSpec {
  /** Null leaves the order as it came, but for the folders. */
  sortBy: SortField | null;
  sortDir: 'asc' | 'desc';
}

const collator = new Intl.Collator('zh-Hans-CN');

export const compareNames = (a: string, b: string): number => collator.compare(a, b);

/** Entries of archives have no times. */
type Sortable = KindSource & Pick<DiskItem, 'size'> & Partial<Pick<DiskItem, 'modifyTime'>>;

const comparisons: Record<SortField, (a: Sortable, b: Sortable) => number> = {
  name: (a, b) => compareNames(a.name, b.name),
  modifyTime: (a, b) => (a.modifyTime ?? 0) - (b.modifyTime ?? 0),
  size: (a, b) => a.size - b.size,
  type: (a, b) => compareNames(extOfItem(a) ?? '', extOfItem(b) ?? ''),
};

/** The order of a folder's items: folders stand before files, whatever the direction. Equal ones keep their places. */
export function itemComparison({ sortBy, sortDir }: SortSpec): (a: Sortable, b: Sortable) => number {
  const compare = sortBy ? comparisons[sortBy] : () => 0;
  const direction = sortDir === 'asc' ? 1 : -1;
  return (a, b) => Number(b.isDir) - Number(a.isDir) || direction * compare(a, b);
}
