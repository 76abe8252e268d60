import type { DeleteDialogProps } from '../files/DeleteDialog';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';

export const DeleteFavoritesDialog = ({ open, onConfirm, onCancel }: DeleteDialogProps) => (
  <ConfirmDialog
    open={open}
    title={translate('删除文件')}
    icon="info-circle"
    content={translate('确定要删除选中的文件吗？删除后可在回收站中找回。')}
    okText={translate('删除')}
    onConfirm={onConfirm}
    onCancel={onCancel}
  />
);
