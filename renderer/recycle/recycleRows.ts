import type { RecycleItem } from '../drive/records';
import { type FileKind, fileKindOfItem } from '../fileList/kinds/fileKinds';
import { sizeTextOf } from '../fileList/kinds/fileRow';
import { type DayBounds, dayBounds, formatListTime } from '../fileList/kinds/listTime';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';

const day = 86_400;

/** An item of the recycle bin as lists show it. */
export interface RecycleRow {
  id: string;
  name: string;
  isDir: boolean;
  fileTypeKind: FileKind;
  ext?: string;
  thumbSrc?: string;
  sizeText: string;
  deleteTimeText: string;
  expireText: string;
}

interface RowTime {
  nowSec: number;
  bounds: DayBounds;
}

const currentSecond = () => Math.floor(Date.now() / 1000);

export const toRecycleRows = (items: readonly RecycleItem[], { nowSec = currentSecond() } = {}) => {
  const time = { nowSec, bounds: dayBounds(nowSec * 1000) };
  return sortRecycleByDaysLeft(items, nowSec).map((item, place) => toRecycleRow(item, place, time));
};

function toRecycleRow(item: RecycleItem, place: number, { nowSec, bounds }: RowTime): RecycleRow {
  const { key, name, isDir, size, deleteTime, expireTime } = item;
  return {
    id: key || `__row_${place}`,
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

/** What stays longest comes first; items of the same day keep the service's order. */
const sortRecycleByDaysLeft = (items: readonly RecycleItem[], nowSec: number): RecycleItem[] =>
  // Two that stay for ever differ by NaN.
  items.toSorted((a, b) => daysLeft(b.expireTime, nowSec) - daysLeft(a.expireTime, nowSec) || 0);

function recycleExpireText(expireTime: number | undefined, nowSec: number): string {
  const days = daysLeft(expireTime, nowSec);
  if (days === -Infinity) return '-';
  return days < 1 ? translate('即将清理') : translate('{{days}} 天', { days });
}
