import { useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { beaconFileManage, beaconMultiselect } from '../telemetry/usageBeacon';
import { useSafeBoxGuard } from './guard/useSafeBoxGuard';
import { useSafeBox } from './service/useSafeBox';

/** Moves the selected files behind the second password. */
export function useSafeBoxMove({ selected, refresh, clearSelection }: SelectedFiles): FileFeature {
  const { moveIn } = useSafeBox();
  const { guard, handleMoveInError, dialogs } = useSafeBoxGuard();
  const [isAsking, setAsking] = useState(false);
  /** What the question is about: meanwhile the list may lose a part of it. */
  const [items, setItems] = useState<DiskItem[]>([]);

  const move = async () => {
    setAsking(false);
    try {
      await moveIn.runOrThrow(items, '');
      beaconFileManage('safebox');
      showToast(translate('已移入保险箱'));
      clearSelection();
    } catch (error) {
      if (!handleMoveInError(error)) showFailure(messageOf(error) || translate('移入保险箱失败'));
    }
    // A part may have left also after a failure.
    await refresh();
  };
  return {
    actions: {
      moveToSafe: {
        label: translate('移入保险箱'),
        icon: 'lock',
        onClick() {
          beaconMultiselect('safebox');
          void guard(() => {
            setItems(selected);
            setAsking(true);
          });
        },
      },
    },
    dialogs: (
      <>
        <ConfirmDialog
          open={isAsking}
          title={translate('移入保险箱')}
          content={translate('确定要移动这个文件到保险箱吗？')}
          detail={translate('从这里打开的文档请先保存并关闭，移入后无法再保存')}
          onConfirm={() => void move()}
          onCancel={() => setAsking(false)}
        />
        {dialogs}
      </>
    ),
  };
}
