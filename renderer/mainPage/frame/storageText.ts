import { formatSize } from '../../fileList/kinds/formatSize';

/** A size without decimals that say nothing: "6 TB". */
export const storageText = (bytes: number): string => formatSize(bytes).replace('.00', '');
