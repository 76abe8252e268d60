import { useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { showToast } from '../../foundation/helpers/feedbackToast';
import { translate } from '../../foundation/i18n/i18n';
import { beaconFileManage, beaconMultiselect } from '../../telemetry/usageBeacon';
import type { DiskController } from '../hooks/useDiskController';
import { attempt } from './attempt';
import { DeleteDialog } from './DeleteDialog';
import { DetailsDialog } from './DetailsDialog';
import type { FileActions } from './fileMenus';

interface FileActionsOptions {
  disk: DiskController;
  selected: DiskItem[];
  /** Where the details say that the files lie. */
  dirName: string;
  clearSelection: () => void;
  onOpen: (item: DiskItem) => void;
  onRename: (item: DiskItem) => void;
}

type DialogKind = 'delete' | 'details';

/** What can be done with the selected files, and the dialogs that belong to it. */
export function useFileActions(options: FileActionsOptions) {
  const { disk, selected, clearSelection, onOpen, onRename } = options;
  const [openDialog, setOpenDialog] = useState<DialogKind>();
  /** What the dialog is about, also while it closes. */
  const [items, setItems] = useState<DiskItem[]>([]);
  const ask = (kind: DialogKind) => {
    setItems(selected);
    setOpenDialog(kind);
  };
  const close = () => setOpenDialog(undefined);

  const remove = async () => {
    close();
    const isDone = await attempt(
      () => disk.remove.runOrThrow(items),
      reason => reason || translate('删除失败'),
    );
    if (!isDone) return;
    beaconFileManage('delete');
    showToast(translate('已删除 {{itemsCount}} 项', { itemsCount: items.length }));
    clearSelection();
    await attempt(() => disk.refresh.run());
  };

  const [only, ...others] = selected;
  const isOne = only !== undefined && others.length === 0;
  const actions: FileActions = {
    open: {
      label: translate('打开'),
      icon: 'folder-open',
      disabled: !isOne,
      onClick: () => onOpen(only!),
    },
    rename: {
      label: translate('重命名'),
      icon: 'edit',
      extra: 'F2',
      disabled: !isOne,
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
      onClick: () => ask('delete'),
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
      <DetailsDialog
        open={openDialog === 'details'}
        items={items}
        dirName={options.dirName}
        onClose={close}
      />
    </>
  );
  return {
    actions,
    dialogs,
    isAsking: openDialog !== undefined,
    askToDelete: () => selected.length > 0 && ask('delete'),
  };
}
