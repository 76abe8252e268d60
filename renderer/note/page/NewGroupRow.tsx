import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Input, KitIcon } from '../../kit';
import { isComposing } from '../../kit/composing';
import { showFailure } from '../../kit/message/feedbackToast';
import { useNoteGroups } from '../selectors';
import { problemWithName } from './noteGroups';

interface NewGroupRowProps {
  /** Says how it went, and answers whether it went well. */
  onAdd: (name: string) => Promise<boolean>;
  onClose: () => void;
}

/** Asks for the name of a group below the others. Draw it only while it is open. */
export function NewGroupRow({ onAdd, onClose }: NewGroupRowProps) {
  const groups = useNoteGroups();
  const [name, setName] = useState('');
  const [isBusy, setBusy] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => field.current?.focus(), []);

  const add = async () => {
    const wanted = name.trim();
    if (!wanted || isBusy) return;
    const problem = problemWithName(wanted, groups);
    if (problem) return showFailure(problem);
    setBusy(true);
    const isAdded = await onAdd(wanted);
    setBusy(false);
    if (isAdded) onClose();
  };
  const leave = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposing(event)) return;
    // What is around the row stays open.
    event.stopPropagation();
    onClose();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears the keys of its controls
    <div className="note-group__field" onKeyDown={leave}>
      <KitIcon id="add" size={16} />
      <Input
        ref={field}
        aria-label={translate('新建分组')}
        placeholder={translate('输入分组名称')}
        value={name}
        readOnly={isBusy}
        onChange={setName}
        onEnter={() => void add()}
      />
      <Button
        size="small"
        theme="primary"
        disabled={!name.trim()}
        loading={isBusy}
        onClick={() => void add()}
      >
        {translate('确定')}
      </Button>
    </div>
  );
}
