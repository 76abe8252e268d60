import { useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { isOnlineDoc } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { Button, Input, ModalDialog, selectOnEntry } from '../kit';

interface RenameDialogProps {
  item: Pick<DiskItem, 'name' | 'isDir' | 'fileType'>;
  /** What was typed before and refused. */
  typed?: string;
  onConfirm: (name: string) => void;
  onCancel: () => void;
}

/** Asks for another name. The ending of a file stays as it is. */
export function RenameDialog({
  item: { name, isDir, fileType },
  typed = name,
  onConfirm,
  onCancel,
}: RenameDialogProps) {
  const dot = name.lastIndexOf('.');
  const stem = dot > 0 && !isDir && !isOnlineDoc({ isDir, fileType }) ? name.slice(0, dot) : name;
  const ending = name.slice(stem.length);
  const [text, setText] = useState(typed.slice(0, typed.length - ending.length));
  const field = useRef<HTMLInputElement>(null);
  const isBlank = !text.trim();
  const confirm = () => {
    if (!isBlank) onConfirm(text === stem ? name : text.trim() + ending);
  };
  return (
    <ModalDialog
      open
      title={translate('重命名')}
      onClose={onCancel}
      initialFocus={field}
      footer={
        <>
          <Button variant="outline" onClick={onCancel}>
            {translate('取消')}
          </Button>
          <Button theme="primary" disabled={isBlank} onClick={confirm}>
            {translate('确认')}
          </Button>
        </>
      }
    >
      <Input
        ref={field}
        aria-label={translate('文件名')}
        value={text}
        suffix={ending}
        onChange={setText}
        {...selectOnEntry}
        onEnter={confirm}
      />
    </ModalDialog>
  );
}
