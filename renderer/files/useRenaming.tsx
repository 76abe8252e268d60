import { useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { useDiskController } from '../drive/useDiskController';
import { validateFileName } from '../drive/validateFileName';
import { translate } from '../foundation/i18n/i18n';
import { isUserBusy } from '../foundation/page/freeMoment';
import { attempt } from '../kit/message/attempt';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { beaconFileManage } from '../telemetry/usageBeacon';
import { RenameDialog } from './RenameDialog';

interface RenamingOptions extends Pick<SelectedFiles, 'gathered' | 'refresh'> {
  /** Dims the items while the service is busy with them. */
  sendAway: (items: DiskItem[], action: () => Promise<boolean>) => Promise<boolean>;
}

/** Asks for a new name in a dialog, for lists whose rows don't turn into fields. */
export function useRenaming({ gathered, refresh, sendAway }: RenamingOptions) {
  const disk = useDiskController({ subscribeDir: false });
  const [asked, setAsked] = useState<{ item: DiskItem; typed?: string }>();

  const save = async (item: DiskItem, name: string, onRefused: (name: string) => void) => {
    const isDone = await sendAway([item], () =>
      attempt(() => disk.rename.runOrThrow(item, name), translate('重命名失败')),
    );
    if (isDone) {
      beaconFileManage('rename');
      gathered?.renamed(item, name);
      showToast(translate('重命名成功'));
    } else onRefused(name);
    if (!gathered || !isDone) void refresh();
  };
  /** Answers whether the item can have this name. The service may still refuse it. */
  const rename = (item: DiskItem, name: string, onRefused: (name: string) => void): boolean => {
    const problem = name === item.name ? '' : validateFileName(name);
    if (problem) showFailure(problem);
    else if (name !== item.name) void save(item, name, onRefused);
    return !problem;
  };
  const confirm = (item: DiskItem, name: string) => {
    const askAgain = (typed: string) => !isUserBusy() && setAsked({ item, typed });
    if (rename(item, name, askAgain)) setAsked(undefined);
  };
  return {
    startRename: (item: DiskItem) => setAsked({ item }),
    rename,
    renameDialog: asked && (
      <RenameDialog
        {...asked}
        onConfirm={name => confirm(asked.item, name)}
        onCancel={() => setAsked(undefined)}
      />
    ),
  };
}
