import { useRef, useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Input, ModalDialog, selectOnEntry } from '../../kit';
import { useAlbumActions } from '../library/useAlbumActions';

interface NewAlbumDialogProps {
  /** Why an album can't have this name; empty when it can. */
  problemOf: (name: string) => string;
  onMade: (groupId: number) => void;
  onClose: () => void;
}

/** Draw it only while it is open. */
export function NewAlbumDialog({ problemOf, onMade, onClose }: NewAlbumDialogProps) {
  const { createGroup } = useAlbumActions();
  const [name, setName] = useState(() => translate('未命名'));
  const [problem, setProblem] = useState('');
  const [isCreating, setCreating] = useState(false);
  const field = useRef<HTMLInputElement>(null);

  const create = async () => {
    const wanted = name.trim();
    if (!wanted || isCreating) return;
    const known = problemOf(wanted);
    setProblem(known);
    if (known) return;
    setCreating(true);
    try {
      const made = await createGroup.runOrThrow(wanted);
      if (made) onMade(made.groupId);
      onClose();
    } catch (error) {
      setProblem(messageOf(error) || translate('操作失败'));
    } finally {
      setCreating(false);
    }
  };
  return (
    <ModalDialog
      open
      title={translate('新建相册')}
      initialFocus={field}
      closeOnBackdrop
      onClose={onClose}
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {translate('取消')}
          </Button>
          <Button theme="primary" disabled={!name.trim()} loading={isCreating} onClick={() => void create()}>
            {translate(isCreating ? '创建中…' : '确定')}
          </Button>
        </>
      }
    >
      <Input
        ref={field}
        aria-label={translate('新建相册')}
        placeholder={translate('请输入相册名称')}
        value={name}
        error={problem}
        onChange={text => {
          setName(text);
          setProblem('');
        }}
        {...selectOnEntry}
        onEnter={() => void create()}
      />
    </ModalDialog>
  );
}
