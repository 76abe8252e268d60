import { useState } from 'react';
import type { DiskItem } from '../../../../common/diskItem';
import { useDiskController } from '../../../drive/useDiskController';
import type { FileActions } from '../../../fileList/fileMenus';
import { formatSize } from '../../../fileList/kinds/formatSize';
import { useDepartures } from '../../../files/useDepartures';
import { isOnlineDoc } from '../../../foundation/helpers/fileTypes';
import { translate } from '../../../foundation/i18n/i18n';
import { attempt } from '../../../kit/message/attempt';
import { showToast } from '../../../kit/message/feedbackToast';
import type { DirPickerChoice } from '../../../picker/FolderPicker';
import { useSafeBox } from '../../service/useSafeBox';
import { type BoxDialog, BoxFileDialogs } from './BoxFileDialogs';
import { useBoxDownload } from './useBoxDownload';
import { useBoxNaming } from './useBoxNaming';
import type { OpenBoxFolder } from './useOpenBoxFolder';

/** What can be done with the selected files of the box, and the dialogs that belong to it. */
export function useBoxActions(folder: OpenBoxFolder, onOpen: (item: DiskItem) => void) {
  const { selectedItems: selected, clearSelection, place } = folder;
  const { moveOut, moveWithin, remove } = useSafeBox();
  const { invalidateDirCaches } = useDiskController({ subscribeDir: false });
  const download = useBoxDownload();
  const { leaving, sendAway } = useDepartures();
  const { startRename, naming } = useBoxNaming(place.pdirKey, sendAway);
  const [dialog, setDialog] = useState<BoxDialog>();
  /** What the dialog is about, also while it closes: a part of it may leave the list meanwhile. */
  const [items, setItems] = useState<DiskItem[]>([]);
  const ask = (kind: BoxDialog) => {
    setItems(selected);
    setDialog(kind);
  };

  /** Closes the dialog that has asked for it. The text says what was done. */
  const change = async (run: () => Promise<string>, failed: string) => {
    setDialog(undefined);
    let done = '';
    const isDone = await sendAway(items, () =>
      attempt(async () => {
        done = await run();
      }, failed),
    );
    if (!isDone) return;
    showToast(done);
    clearSelection();
  };
  const takeOut = ({ pdirKey }: DirPickerChoice) =>
    change(async () => {
      await moveOut.runOrThrow(items, pdirKey);
      invalidateDirCaches([pdirKey]);
      return translate('已移出 {{selectedItemsCount}} 项', { selectedItemsCount: items.length });
    }, translate('移出保险箱失败'));
  const move = (to: DirPickerChoice) =>
    change(async () => {
      await moveWithin.runOrThrow(items, to);
      return translate('已移动 {{selectedCount}} 项', { selectedCount: items.length });
    }, translate('移动失败'));
  const erase = () =>
    change(async () => {
      const freed = (await remove.runOrThrow(items)) ?? 0;
      const count = items.length;
      return freed > 0
        ? translate('已删除 {{count}} 项，释放 {{size}}', { count, size: formatSize(freed) })
        : translate('已删除 {{count}} 项', { count });
    }, translate('删除失败'));

  const only = selected.length === 1 ? selected[0] : undefined;
  const actions: FileActions = {
    open: {
      label: translate('打开'),
      icon: 'folder-open',
      disabled: !only,
      onClick: () => only && onOpen(only),
    },
    download: selected.every(isOnlineDoc)
      ? undefined
      : {
          label: translate('下载'),
          icon: 'download',
          onClick: () => void download(selected).then(isDone => isDone && clearSelection()),
        },
    moveOut: { label: translate('移出保险箱'), icon: 'unlock', onClick: () => ask('moveOut') },
    move: { label: translate('移动到'), icon: 'folder-move', onClick: () => ask('move') },
    rename: {
      label: translate('重命名'),
      icon: 'edit',
      extra: 'F2',
      disabled: !only,
      onClick: () => only && startRename(only.key),
    },
    details: { label: translate('详细信息'), icon: 'info-circle', onClick: () => ask('details') },
    delete: {
      label: translate('删除'),
      icon: 'delete',
      extra: 'Delete',
      danger: true,
      onClick: () => ask('delete'),
    },
  };

  return {
    actions,
    download,
    leaving,
    naming,
    dialogs: (
      <BoxFileDialogs
        open={dialog}
        items={items}
        openKey={place.pdirKey}
        onMoveOut={choice => void takeOut(choice)}
        onMove={choice => void move(choice)}
        onDelete={() => void erase()}
        onClose={() => setDialog(undefined)}
      />
    ),
  };
}
