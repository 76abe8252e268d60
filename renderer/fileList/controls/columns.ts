import type { SortField } from '../kinds/itemOrder';

/** What a table tells of its files beside their names. */
export type FileColumn = Exclude<SortField, 'name'> | 'sharer';

export const usualColumns: readonly FileColumn[] = ['modifyTime', 'type', 'size'];
