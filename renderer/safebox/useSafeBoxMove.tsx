import { useState } from 'react';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { beaconFileManage, beaconMultiselect } from '../telemetry/usageBeacon';
import { SafeBoxVipDialog, useSafeBoxGuard } from './seams';
import { useSafeBox } from './service/useSafeBox';

/** Moves the selected files behind the second password. */
export function useSafeBoxMove({ selected, refresh, clearSelection }: SelectedFiles): FileFeature {
  const { moveIn } = useSafeBox();
  const guard = useSafeBoxGuard();
  const [isAsking, setAsking] = useState(false);
  if (!useSafeBoxGuard.ready) return { actions: {} };

  const move = async () => {
    setAsking(false);
    const items = selected.map(({ key, isDir, parentKey }) => ({ key, isDir, parentKey }));
    try {
      await moveIn.runOrThrow(items, '');
      beaconFileManage('safebox');
      showToast(translate('已移入保险箱'));
      clearSelection();
    } catch (error) {
      if (!guard.handleMoveInError(error)) showFailure(messageOf(error) || translate('移入保险箱失败'));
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
          guard.guard(() => setAsking(true));
        },
      },
    },
    dialogs: (
      <>
        <ConfirmDialog
          open={isAsking}
          title={translate('移入保险箱')}
          content={translate('确定要移动这个文件到保险箱吗？')}
          onConfirm={() => void move()}
          onCancel={() => setAsking(false)}
        />
        <ConfirmDialog
          open={guard.notSetupDialogOpen}
          title={translate('未移入成功')}
          content={translate('请先开启保险箱')}
          detail={translate('首次开启后，后续可正常添加文件')}
          okText={translate('开启保险箱')}
          onConfirm={guard.goToSafeBoxPage}
          onCancel={guard.closeNotSetupDialog}
        />
        <SafeBoxVipDialog
          open={guard.vipDialogOpen}
          variant={guard.vipDialogVariant}
          onClose={guard.closeVipDialog}
          onOpenVip={guard.openVipPage}
        />
      </>
    ),
  };
}
