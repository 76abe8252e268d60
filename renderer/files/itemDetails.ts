import { bytesOf, type DiskItem } from '../../common/diskItem';
import { currentLanguage, translate } from '../foundation/i18n/i18n';

const kib = 1024;
const noBreak = '\u00A0\u00A0';

interface DetailRow {
  label: string;
  value: string | undefined;
}

export interface ItemDetails {
  /** Of several items. */
  summary?: string;
  rows: DetailRow[];
}

/** What the details dialog tells of one item, or of several together, which lie in the same place. */
export function detailsOf(items: readonly DiskItem[], ...place: DetailRow[]): ItemDetails {
  const [one] = items;
  const modified = items.length === 1 ? timeText(one!.modifyTime) : undefined;
  return detailsWith(items, [...place, { label: translate('修改时间'), value: modified }]);
}

/** Two characters take the room of four, as the other labels have. */
export const shortLabel = (text: '类型' | '大小' | '尺寸') =>
  currentLanguage().startsWith('zh') ? text.split('').join(noBreak) : translate(text);

/** What holds for every list of items, and what it adds. Rows without a value are left out. */
export function detailsWith(items: readonly DiskItem[], others: DetailRow[]): ItemDetails {
  const one = items.length === 1 ? items[0] : undefined;
  const rows = [
    { label: translate('文件名'), value: one?.name },
    { label: shortLabel('类型'), value: typeOf(items) },
    { label: shortLabel('大小'), value: one?.isDir ? '-' : sizeText(items) },
    ...others,
  ];
  const dirCount = items.filter(({ isDir }) => isDir).length;
  return {
    summary: one
      ? undefined
      : translate('{{fileCount}}个文件，{{dirCount}}个文件夹', {
          fileCount: items.length - dirCount,
          dirCount,
        }),
    rows: rows.filter(row => row.value !== undefined),
  };
}

function typeOf(items: readonly DiskItem[]): string {
  const types = new Set(items.map(({ isDir, fileType }) => (isDir ? translate('文件夹') : fileType)));
  const [type] = types;
  return types.size > 1 ? translate('多种类型') : type || translate('未知');
}

export function sizeText(items: readonly Pick<DiskItem, 'isDir' | 'size'>[]): string {
  const bytes = items.reduce((sum, item) => sum + bytesOf(item), 0);
  if (bytes < kib) return `${bytes} B`;
  if (bytes < kib ** 2) return `${(bytes / kib).toFixed(1)} KB`;
  if (bytes < kib ** 3) return `${(bytes / kib ** 2).toFixed(2)} MB`;
  return `${(bytes / kib ** 3).toFixed(2)} GB`;
}

export const timeText = (time: number | undefined) =>
  time ? new Date(time).toLocaleString(currentLanguage()) : translate('未知');
