import { useEffect, useRef } from 'react';
import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { translate } from '../foundation/i18n/i18n';
import { IconButton, Input } from '../kit';

interface NewFolderRowProps {
  name: string;
  error?: string;
  disabled?: boolean;
  onChange: (name: string) => void;
  onConfirm: () => void;
  onCancel: () => void;
}

export function NewFolderRow({ name, error, disabled, onChange, onConfirm, onCancel }: NewFolderRowProps) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => field.current?.select(), []);
  return (
    <>
      <FileTypeIcon type="folder" />
      <Input
        ref={field}
        className="dir-picker__new"
        aria-label={translate('新建文件夹')}
        value={name}
        error={error}
        readOnly={disabled}
        onChange={onChange}
        onEnter={onConfirm}
      />
      <IconButton
        size="small"
        icon="check"
        label={translate('确定')}
        disabled={disabled}
        onClick={onConfirm}
      />
      <IconButton
        size="small"
        icon="close"
        label={translate('取消')}
        disabled={disabled}
        onClick={onCancel}
      />
    </>
  );
}
