import { useEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Input, ModalDialog, selectOnEntry } from '../../kit';

interface NewGroupDialogProps {
  title: string;
  confirmText: string;
  proposedName?: string;
  /** Says how it went, and answers whether it went well. */
  onCreate: (name: string) => Promise<boolean>;
  onClose: () => void;
}

/** Asks for the name of a share group. Draw it only while it is open. */
export function NewGroupDialog({ title, confirmText, proposedName = '', ...props }: NewGroupDialogProps) {
  const [name, setName] = useState(proposedName);
  const [isBusy, setBusy] = useState(false);
  /** Raised when the dialog goes: a late answer must not close the next one. */
  const turn = useRef(0);
  useEffect(() => () => void (turn.current += 1), []);
  const create = async () => {
    if (!name.trim() || isBusy) return;
    setBusy(true);
    const mine = turn.current;
    const isDone = await props.onCreate(name.trim());
    setBusy(false);
    if (isDone && mine === turn.current) props.onClose();
  };
  return (
    <ModalDialog
      open
      title={title}
      onClose={props.onClose}
      footer={
        <>
          <Button variant="outline" onClick={props.onClose}>
            {translate('取消')}
          </Button>
          <Button theme="primary" disabled={!name.trim()} loading={isBusy} onClick={() => void create()}>
            {confirmText}
          </Button>
        </>
      }
    >
      <Input
        aria-label={title}
        placeholder={translate('请输入共享组名称')}
        value={name}
        onChange={setName}
        {...selectOnEntry}
        onEnter={() => void create()}
      />
    </ModalDialog>
  );
}
