import { translate } from '../../foundation/i18n/i18n';
import { ConfirmDialog } from '../../kit';
import { DirPickerDialog } from '../../picker/DirPickerDialog';
import type { DirPickerChoice } from '../../picker/FolderPicker';

interface GroupFileDialogsProps {
  open: 'save' | 'remove' | undefined;
  /** Of the files that it is about. */
  count: number;
  onSave: (target: DirPickerChoice) => void;
  onRemove: () => void;
  onCancel: () => void;
}

/** Asks where files of a group are saved, and whether they shall really go. */
export const GroupFileDialogs = ({ open, count, onSave, onRemove, onCancel }: GroupFileDialogsProps) => (
  <>
    {open === 'save' && (
      <DirPickerDialog
        title={translate('保存到Harbel')}
        confirmText={translate('保存')}
        onConfirm={onSave}
        onCancel={onCancel}
      />
    )}
    <ConfirmDialog
      open={open === 'remove'}
      danger
      title={translate('从共享组移除')}
      content={translate('确定要从共享组中移除选中的 {{size}} 个文件吗？', { size: count })}
      detail={translate('移除后文件将从共享组消失，但不影响原始文件')}
      okText={translate('确定移除')}
      onConfirm={onRemove}
      onCancel={onCancel}
    />
  </>
);
