import type { SortField } from '../fileList/kinds/itemOrder';

/** By what the files page sorts. */
export const sortFields: SortField[] = ['name', 'size', 'type', 'modifyTime'];
