import type { DeleteDialogProps } from '../files/DeleteDialog';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';

/** Asks before notes are deleted, alone or with files. */
export const DeleteWithNotesDialog = ({ open, items, onConfirm, onCancel }: DeleteDialogProps) => (
  <ConfirmDialog
    open={open}
    title={items.length ? translate('删除文件和笔记') : translate('删除笔记')}
    icon="info-circle"
    content={
      items.length ? translate('确定要删除选中的文件(夹)和笔记吗？') : translate('确定要删除选中的笔记吗？')
    }
    detail={
      items.length
        ? translate('文件(夹)可以在回收站找回，笔记可以在"最近删除"找回')
        : translate('已删除的笔记可以在"最近删除"找回')
    }
    okText={translate('删除')}
    onConfirm={onConfirm}
    onCancel={onCancel}
  />
);
