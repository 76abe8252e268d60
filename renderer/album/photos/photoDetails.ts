import type { DiskItem } from '../../../common/diskItem';
import { detailsWith, type ItemDetails, shortLabel, timeText } from '../../files/itemDetails';
import { translate } from '../../foundation/i18n/i18n';
import type { AlbumPhoto } from '../records';

/** What the details dialog tells of one photo, or of several together. */
export function photoDetails(items: readonly DiskItem[], photos: readonly AlbumPhoto[]): ItemDetails {
  const one = items.length === 1 ? photos.find(({ fileId }) => fileId === items[0]!.key) : undefined;
  const size = one?.width && one.height ? `${one.width} × ${one.height}` : translate('未知');
  return detailsWith(items, [
    { label: translate('所在目录'), value: translate('图片') },
    { label: shortLabel('尺寸'), value: one && size },
    { label: translate('创建时间'), value: one && timeText(one.ctime) },
    { label: translate('拍摄时间'), value: one && timeText(one.takeTime) },
  ]);
}
