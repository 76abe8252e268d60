import { useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showToast } from '../kit/message/feedbackToast';
import { beaconFileManage, beaconMultiselect } from '../telemetry/usageBeacon';
import { SelectShareDirDialog } from './groups/SelectShareDirDialog';
import { useShareDir } from './groups/useShareDir';
import type { ShareDirGroup } from './records';

/** Copies the selected files to a folder that several people share. */
export function useGroupSharing({ selected, clearSelection }: SelectedFiles): FileFeature {
  const { loadShareDirs, copyDiskItemsToShareDir } = useShareDir();
  const [isChoosing, setChoosing] = useState(false);
  /** What the dialog is about: meanwhile the list may lose a part of it. */
  const [items, setItems] = useState<DiskItem[]>([]);
  /** Tells the openings apart: a late success ends only its own. */
  const turn = useRef(0);
  /** Whoever closes the dialog gives up what hasn't begun. */
  const copying = useRef<AbortController>(null);

  const copyTo = async (group: ShareDirGroup) => {
    const mine = turn.current;
    copying.current = new AbortController();
    const { signal } = copying.current;
    let isCopied = false;
    await attempt(async () => {
      isCopied = (await copyDiskItemsToShareDir.runOrThrow(group, items, signal)) === true;
    }, translate('添加失败'));
    if (!isCopied) return;
    beaconFileManage('sharedir');
    if (mine !== turn.current) return;
    setChoosing(false);
    clearSelection();
    showToast(translate('已添加到共享组'));
  };
  return {
    actions: {
      addToGroup: {
        label: translate('添加到共享组'),
        icon: 'usergroup',
        onClick() {
          beaconMultiselect('sharedir');
          turn.current += 1;
          setItems(selected);
          setChoosing(true);
          void loadShareDirs.run();
        },
      },
    },
    dialogs: (
      <SelectShareDirDialog
        open={isChoosing}
        onConfirm={group => void copyTo(group)}
        confirmLoading={copyDiskItemsToShareDir.state.status === 'pending'}
        onClose={() => {
          copying.current?.abort();
          setChoosing(false);
        }}
      />
    ),
  };
}
