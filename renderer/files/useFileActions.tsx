import { type FC, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { useDiskController } from '../drive/useDiskController';
import type { FileActions } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import { attempt } from '../kit/message/attempt';
import { showFailure, showToast } from '../kit/message/feedbackToast';
import { DirPickerDialog } from '../picker/DirPickerDialog';
import { beaconFileManage, beaconMultiselect } from '../telemetry/usageBeacon';
import { type DeleteDialogProps, DeleteDialog as UsualDeleteDialog } from './DeleteDialog';
import { DetailsDialog } from './DetailsDialog';
import type { ItemDetails } from './itemDetails';
import { moveToFolder } from './moveToFolder';
import { useDepartures } from './useDepartures';
import { useRenaming } from './useRenaming';

interface FileActionsOptions extends SelectedFiles {
  /** What the details dialog says of them. */
  describe: (items: readonly DiskItem[]) => ItemDetails;
  /** Deletes the notes that are selected beside them. */
  removeNotes?: (notes: readonly DiskItem[]) => Promise<unknown>;
  /** Asks before they are deleted. */
  DeleteDialog?: FC<DeleteDialogProps>;
  onOpen: (item: DiskItem) => void;
  /** Without it a dialog asks for the new name. */
  onRename?: (item: DiskItem) => void;
}

type DialogKind = 'delete' | 'move' | 'details';

/** What can be done with the selected files, and the dialogs that belong to it. */
export function useFileActions(options: FileActionsOptions) {
  const { selected, notes = [], removeNotes, gathered, refresh, clearSelection, onOpen } = options;
  const { DeleteDialog = UsualDeleteDialog } = options;
  const disk = useDiskController({ subscribeDir: false });
  const [openDialog, setOpenDialog] = useState<DialogKind>();
  /** What the dialog is about, also while it closes. */
  const [items, setItems] = useState<DiskItem[]>([]);
  const ask = (kind: DialogKind) => {
    setItems(selected);
    setOpenDialog(kind);
  };
  const close = () => setOpenDialog(undefined);
  const { leaving, sendAway } = useDepartures();
  const { startRename, rename, renameDialog } = useRenaming({ gathered, refresh, sendAway });
  const { onRename = startRename } = options;

  const remove = async () => {
    close();
    const all = [...items, ...notes];
    const removeAll = async () => {
      if (notes.length) await removeNotes?.(notes);
      if (items.length) await disk.remove.runOrThrow(items);
    };
    const isDone = await sendAway(all, () => attempt(removeAll, translate('删除失败')));
    if (isDone) {
      beaconFileManage('delete');
      showToast(translate('已删除 {{itemsCount}} 项', { itemsCount: all.length }));
      gathered?.removed(items);
      clearSelection();
    }
    if (!gathered || !isDone) await refresh();
  };

  const move = async (items: DiskItem[], pdirKey: string) => {
    const others = items.filter(({ parentKey }) => parentKey !== pdirKey);
    if (!others.length) {
      showFailure(translate('目标目录与当前目录相同'));
      return;
    }
    const moved = await sendAway(others, () => moveToFolder(disk, others, pdirKey));
    if (moved.length) {
      beaconFileManage('move');
      gathered?.moved(moved, pdirKey);
      clearSelection();
    }
    if (!gathered || moved.length < others.length) await refresh();
  };

  const only = selected.length === 1 ? selected[0] : undefined;
  const actions: FileActions = {
    open: {
      label: translate('打开'),
      icon: 'folder-open',
      disabled: !only,
      onClick: () => onOpen(only!),
    },
    move: {
      label: translate('移动到'),
      icon: 'folder-move',
      onClick() {
        beaconMultiselect('move');
        ask('move');
      },
    },
    rename: {
      label: translate('重命名'),
      icon: 'edit',
      extra: 'F2',
      disabled: !only,
      onClick() {
        beaconMultiselect('rename');
        onRename(only!);
      },
    },
    delete: {
      label: translate('删除'),
      icon: 'delete',
      extra: 'Delete',
      danger: true,
      onClick() {
        beaconMultiselect('delete');
        ask('delete');
      },
    },
    details: {
      label: translate('详细信息'),
      icon: 'info-circle',
      onClick() {
        beaconFileManage('detail');
        ask('details');
      },
    },
  };

  const dialogs = (
    <>
      <DeleteDialog
        open={openDialog === 'delete'}
        items={items}
        onConfirm={() => void remove()}
        onCancel={close}
      />
      {openDialog === 'move' && (
        <DirPickerDialog
          title={translate('移动到')}
          confirmText={translate('确认')}
          disabledKeys={items.filter(({ isDir }) => isDir).map(({ key }) => key)}
          onConfirm={({ pdirKey }) => {
            close();
            void move(items, pdirKey);
          }}
          onCancel={close}
        />
      )}
      {renameDialog}
      <DetailsDialog open={openDialog === 'details'} details={options.describe(items)} onClose={close} />
    </>
  );
  return { actions, dialogs, leaving, sendAway, move, rename };
}
