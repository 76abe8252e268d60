import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { ConfirmDialog } from '../kit';

interface DeleteNoteDialogProps {
  open: boolean;
  /** It lies among the deleted notes, and can't be found again afterwards. */
  isForGood?: boolean;
  /** Says how it went. */
  onDelete: () => Promise<unknown>;
  onClose: () => void;
}

/** Asks before a note is deleted. */
export function DeleteNoteDialog({ open, isForGood = false, onDelete, onClose }: DeleteNoteDialogProps) {
  const [isBusy, setBusy] = useState(false);
  const texts = isForGood
    ? {
        title: translate('永久删除笔记'),
        content: translate('确定要永久删除这个笔记吗？'),
        detail: translate('笔记将被彻底删除，无法恢复'),
      }
    : {
        title: translate('删除笔记'),
        content: translate('确定要删除这个笔记吗？'),
        detail: translate('已删除的笔记可以在"最近删除"找回'),
      };
  return (
    <ConfirmDialog
      open={open}
      {...texts}
      icon={isForGood ? 'error-triangle' : 'info-circle'}
      danger={isForGood}
      busy={isBusy}
      onConfirm={async () => {
        setBusy(true);
        await onDelete();
        setBusy(false);
      }}
      onCancel={onClose}
    />
  );
}
