import { useEffect, useEffectEvent } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';
import type { PreviewResult } from './previewFile';

interface PreviewContainerProps {
  visible: boolean;
  previewResult?: PreviewResult;
  onClose: () => void;
}

/** Shows what the dispatcher has found. */
export function PreviewContainer({ visible, previewResult, onClose }: PreviewContainerProps) {
  const show = useEffectEvent((result: PreviewResult) => {
    // A local application and the player have their own windows.
    if (result.type === 'videoNative') void follow(result.playPromise);
    if (result.type === 'none') showToast(translate('此文件类型无法预览，推荐下载后打开'));
    onClose();
  });
  useEffect(() => {
    if (visible && previewResult) show(previewResult);
  }, [visible, previewResult]);
  return null;
}

/** The pointer tells that the film is on its way. */
async function follow(playPromise: Promise<void>): Promise<void> {
  const { style } = document.documentElement;
  style.cursor = 'wait';
  await attempt(
    () => playPromise,
    reason => translate('视频播放失败：{{message}}', { message: reason || translate('未知错误') }),
  );
  style.cursor = '';
}
