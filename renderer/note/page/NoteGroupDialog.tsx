import { useEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, ModalDialog } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import type { NoteItem } from '../records';
import { useNoteGroups } from '../selectors';
import { useNotes } from '../service/useNotes';
import { NewGroupRow } from './NewGroupRow';
import { NoteGroupRow } from './NoteGroupRow';
import { groupOfNote, noteGroupDisplayName, placesOf } from './noteGroups';
import './NoteGroupDialog.css';

interface NoteGroupDialogProps {
  open: boolean;
  note: NoteItem;
  onClose: () => void;
}

/** Lets another group be chosen for a note, or made. Each opening needs a new dialog. */
export function NoteGroupDialog({ open, note, onClose }: NoteGroupDialogProps) {
  const { addGroup, moveNoteToGroup } = useNotes();
  const groups = placesOf(useNoteGroups());
  const currentId = groupOfNote(groups, note.groupId)?.groupId;
  const [chosenId, setChosenId] = useState(currentId);
  const [isAdding, setAdding] = useState(false);
  const chosen = useRef<HTMLButtonElement>(null);
  useEffect(() => void chosen.current?.scrollIntoView({ block: 'nearest' }), [chosenId]);

  const add = (name: string) =>
    attempt(async () => {
      const group = await addGroup.runOrThrow(name);
      // Whoever makes one here wants the note to go there.
      if (group) setChosenId(group.groupId);
    });
  const move = () => {
    onClose();
    void attempt(() => moveNoteToGroup.runOrThrow(note.key, chosenId!), translate('移动笔记失败'));
  };
  return (
    <ModalDialog
      open={open}
      title={translate('更改分组')}
      initialFocus={chosen}
      onClose={onClose}
      footer={
        <>
          <Button
            className="note-group-dialog__new"
            variant="text"
            icon="add"
            onClick={() => setAdding(true)}
          >
            {translate('新建分组')}
          </Button>
          <Button variant="outline" onClick={onClose}>
            {translate('取消')}
          </Button>
          <Button theme="primary" disabled={chosenId === currentId} onClick={move}>
            {translate('确定')}
          </Button>
        </>
      }
    >
      <ul className="note-groups note-group-dialog">
        {groups.map(({ groupId, groupName, noteCount }) => (
          <NoteGroupRow
            key={groupId}
            ref={groupId === chosenId ? chosen : undefined}
            name={noteGroupDisplayName(groupName)}
            note={groupId === currentId ? translate('（当前）') : undefined}
            count={noteCount}
            isChosen={groupId === chosenId}
            onChoose={() => setChosenId(groupId)}
          />
        ))}
      </ul>
      {isAdding && <NewGroupRow onAdd={add} onClose={() => setAdding(false)} />}
    </ModalDialog>
  );
}
