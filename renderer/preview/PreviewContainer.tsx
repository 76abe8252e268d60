import { useEffect, useEffectEvent } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { showToast } from '../kit/message/feedbackToast';
import type { PreviewResult } from './previewFile';

interface PreviewContainerProps {
  visible: boolean;
  previewResult?: PreviewResult;
  onClose: () => void;
}

/** Shows what the dispatcher has found. */
export function PreviewContainer({ visible, previewResult, onClose }: PreviewContainerProps) {
  const show = useEffectEvent(({ type }: PreviewResult) => {
    // A local application has its own window.
    if (type === 'none') showToast(translate('此文件类型无法预览，推荐下载后打开'));
    onClose();
  });
  useEffect(() => {
    if (visible && previewResult) show(previewResult);
  }, [visible, previewResult]);
  return null;
}
