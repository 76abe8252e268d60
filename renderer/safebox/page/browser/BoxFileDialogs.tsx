import type { DiskItem } from '../../../../common/diskItem';
import { DetailsDialog } from '../../../files/DetailsDialog';
import { detailsOf } from '../../../files/itemDetails';
import { translate } from '../../../foundation/i18n/i18n';
import { ConfirmDialog } from '../../../kit';
import { DirPickerDialog } from '../../../picker/DirPickerDialog';
import type { DirPickerChoice } from '../../../picker/FolderPicker';
import { BoxFolderPicker } from './BoxFolderPicker';

export type BoxDialog = 'moveOut' | 'move' | 'delete' | 'details';

interface BoxFileDialogsProps {
  open: BoxDialog | undefined;
  items: readonly DiskItem[];
  /** The folder that they lie in. */
  openKey: string;
  onMoveOut: (choice: DirPickerChoice) => void;
  onMove: (choice: DirPickerChoice) => void;
  onDelete: () => void;
  onClose: () => void;
}

/** What is asked and told of files in the box. */
export const BoxFileDialogs = ({ open, items, openKey, onClose, ...props }: BoxFileDialogsProps) => (
  <>
    {open === 'moveOut' && (
      <DirPickerDialog
        title={translate('移出到')}
        confirmText={translate('确认移出')}
        onConfirm={props.onMoveOut}
        onCancel={onClose}
      />
    )}
    {open === 'move' && (
      <BoxFolderPicker
        title={translate('移动到')}
        confirmText={translate('确认')}
        disabledKeys={items.filter(({ isDir }) => isDir).map(({ key }) => key)}
        selfDisabledKeys={[openKey]}
        onConfirm={props.onMove}
        onCancel={onClose}
      />
    )}
    <ConfirmDialog
      open={open === 'delete'}
      danger
      title={translate('删除文件')}
      content={translate('确定要删除选中的 {{size}} 项吗？', { size: items.length })}
      detail={translate('文件将被彻底删除，无法恢复')}
      okText={translate('删除')}
      onConfirm={props.onDelete}
      onCancel={onClose}
    />
    <DetailsDialog open={open === 'details'} details={detailsOf(items)} onClose={onClose} />
  </>
);
