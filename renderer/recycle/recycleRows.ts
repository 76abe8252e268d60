import type { RecycleItem } from '../drive/records';
import { type FileKind, fileKindOfItem } from '../fileList/kinds/fileKinds';
import { sizeTextOf } from '../fileList/kinds/fileRow';
import { type DayBounds, formatListTime } from '../fileList/kinds/listTime';
import type { RowView } from '../fileList/rows/useRowOrder';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';

const day = 86_400;

/** What a list shows of an item of the recycle bin. */
export interface RecycleRow {
  name: string;
  isDir: boolean;
  fileTypeKind: FileKind;
  ext?: string;
  thumbSrc?: string;
  sizeText: string;
  deleteTimeText: string;
  expireText: string;
}

export const recycleIdOf = ({ key }: RecycleItem, place: number) => key || `__row_${place}`;

/** What stays longest comes first; items of the same day keep the service's order. */
export const recycleView = (nowSec: number): RowView<RecycleItem> => ({
  listKey: 'recycle',
  // Between two items that never expire the difference is NaN.
  compare: (a, b) => daysLeft(b.expireTime, nowSec) - daysLeft(a.expireTime, nowSec) || 0,
});

export function toRecycleRow(item: RecycleItem, nowSec: number, bounds: DayBounds): RecycleRow {
  const { name, isDir, size, deleteTime, expireTime } = item;
  return {
    name,
    isDir,
    fileTypeKind: fileKindOfItem({ name, isDir }),
    ext: isDir ? undefined : extOfName(name),
    thumbSrc: item.httpsUrl || item.thumbUrl,
    sizeText: sizeTextOf(isDir, size),
    deleteTimeText: deleteTime ? formatListTime(deleteTime, bounds) : '',
    expireText: recycleExpireText(expireTime, nowSec),
  };
}

const daysLeft = (expireTime = 0, nowSec: number) =>
  expireTime > 0 ? Math.floor((expireTime - nowSec) / day) : -Infinity;

function recycleExpireText(expireTime: number | undefined, nowSec: number): string {
  const days = daysLeft(expireTime, nowSec);
  if (days === -Infinity) return '-';
  return days < 1 ? translate('即将清理') : translate('{{days}} 天', { days });
}
