import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';
import type { DeleteDialogProps } from './DeleteDialog';

export const DeleteSelectedDialog = ({ open, onConfirm, onCancel }: DeleteDialogProps) => (
  <ConfirmDialog
    open={open}
    title={translate('删除文件')}
    icon="info-circle"
    content={translate('确定要删除选中的文件(夹)吗？删除后可在回收站中找回。')}
    okText={translate('删除')}
    onConfirm={onConfirm}
    onCancel={onCancel}
  />
);
