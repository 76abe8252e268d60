import { translate } from '../foundation/i18n/i18n';
import { announce } from '../kit/message/announce';
import { KitMessage } from '../kit/message/KitMessage';
import type { TransferDirection } from './model/records';

/** One sentence for all that ended together. What went well is seen in the lists, and only heard. */
export function tellOfBatch(direction: TransferDirection, failed: number, completed = 0): void {
  const isUpload = direction === 'upload';
  if (failed)
    KitMessage.error(
      isUpload
        ? translate('{{count}} 项上传失败', { count: failed })
        : translate('{{count}} 项下载失败', { count: failed }),
    );
  else
    announce(
      isUpload
        ? translate('{{count}} 项上传完成', { count: completed })
        : translate('{{count}} 项下载完成', { count: completed }),
    );
}
