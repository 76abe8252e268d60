import type { DeleteDialogProps } from '../files/DeleteDialog';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';

export const DeleteHitsDialog = ({ open, items, onConfirm, onCancel }: DeleteDialogProps) => (
  <ConfirmDialog
    open={open}
    title={translate('删除文件')}
    icon="info-circle"
    content={translate('确定要删除选中的 {{size}} 个文件(夹)吗？删除后将移入回收站。', {
      size: items.length,
    })}
    onConfirm={onConfirm}
    onCancel={onCancel}
  />
);
