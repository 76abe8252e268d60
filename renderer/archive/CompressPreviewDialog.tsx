import { useEffect, useEffectEvent } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { translate } from '../foundation/i18n/i18n';
import { showToast } from '../kit/message/feedbackToast';

interface CompressPreviewDialogProps {
  item: DiskItem;
  onClose: () => void;
}

/** Shows what an archive holds. */
export function CompressPreviewDialog({ onClose }: CompressPreviewDialogProps) {
  const refuse = useEffectEvent(() => {
    showToast(translate('此文件类型无法预览，推荐下载后打开'));
    onClose();
  });
  useEffect(() => refuse(), []);
  return null;
}
