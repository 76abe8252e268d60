import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, IconButton, NameField } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { showFailure } from '../../kit/message/feedbackToast';
import { noteRecycleGroup } from '../noteSlice';
import type { NoteGroup } from '../records';
import { useAllNotesTotal, useNoteGroups } from '../selectors';
import { useNotes } from '../service/useNotes';
import { NewGroupRow } from './NewGroupRow';
import { NoteGroupRow } from './NoteGroupRow';
import { noteGroupDisplayName, problemWithName } from './noteGroups';
import './NoteGroupChoice.css';

const takeFocus = (button: HTMLButtonElement | null) => button?.focus();

interface NoteGroupChoiceProps {
  groups: readonly NoteGroup[];
  selectedId: number;
  onDelete: (group: NoteGroup) => void;
  onClose: () => void;
}

/** All groups, with what can be done to them. */
export function NoteGroupChoice({ groups, selectedId, onDelete, onClose }: NoteGroupChoiceProps) {
  const { switchGroup, renameGroup, addGroup } = useNotes();
  const allNotesTotal = useAllNotesTotal();
  const allGroups = useNoteGroups();
  const [isAdding, setAdding] = useState(false);
  const menu = useRef<HTMLDivElement>(null);
  const [renamedId, setRenamedId] = useState<number>();
  /** The keys go on there when its name is done. */
  const [namedId, setNamedId] = useState<number>();

  const startNaming = (groupId: number) => {
    // The panel would take the focus back from the field if it went with the button that has it.
    menu.current?.focus();
    setNamedId(groupId);
    setRenamedId(groupId);
  };
  const choose = (groupId: number) => {
    onClose();
    // The list itself tells what went wrong.
    void switchGroup.run(groupId).catch(() => {});
  };
  const rename = async ({ groupId, groupName }: NoteGroup, name: string) => {
    if (!name || name === groupName) return setRenamedId(undefined);
    const problem = problemWithName(name, allGroups);
    if (problem) return showFailure(problem);
    if (renameGroup.state.status === 'pending') return;
    const isRenamed = await attempt(() => renameGroup.runOrThrow(groupId, name), translate('重命名分组失败'));
    // A name that was refused can be mended.
    if (isRenamed) setRenamedId(id => (id === groupId ? undefined : id));
  };

  return (
    <div ref={menu} className="note-groups-menu" tabIndex={-1}>
      <div className="note-groups-menu__head">
        {translate('笔记分组')}
        <IconButton size="small" icon="add" label={translate('新建分组')} onClick={() => setAdding(true)} />
      </div>
      <ul className="note-groups">
        <NoteGroupRow
          name={translate('全部笔记')}
          count={allNotesTotal}
          isChosen={selectedId === 0}
          onChoose={() => choose(0)}
        />
        <li className="note-groups-menu__line" />
        {groups.map(group =>
          group.groupId === renamedId ? (
            <GroupNameField
              key={group.groupId}
              name={group.groupName}
              onCommit={name => void rename(group, name)}
              onCancel={() => setRenamedId(undefined)}
            />
          ) : (
            <NoteGroupRow
              key={group.groupId}
              ref={group.groupId === namedId ? takeFocus : undefined}
              name={noteGroupDisplayName(group.groupName)}
              count={group.noteCount}
              isChosen={group.groupId === selectedId}
              onChoose={() => choose(group.groupId)}
              actions={
                group.enableUserOper ? (
                  <>
                    <IconButton
                      size="small"
                      icon="edit"
                      label={translate('重命名分组')}
                      tip={translate('重命名')}
                      onClick={() => startNaming(group.groupId)}
                    />
                    <IconButton
                      size="small"
                      icon="delete"
                      label={translate('删除分组')}
                      tip={translate('删除')}
                      onClick={() => onDelete(group)}
                    />
                  </>
                ) : undefined
              }
            />
          ),
        )}
        <li className="note-groups-menu__line" />
        <NoteGroupRow
          name={translate('最近删除')}
          isChosen={selectedId === noteRecycleGroup.id}
          onChoose={() => choose(noteRecycleGroup.id)}
        />
      </ul>
      {isAdding && (
        <NewGroupRow
          onAdd={name => attempt(async () => setNamedId((await addGroup.runOrThrow(name))?.groupId))}
          onClose={() => setAdding(false)}
        />
      )}
    </div>
  );
}

interface GroupNameFieldProps {
  name: string;
  onCommit: (name: string) => void;
  onCancel: () => void;
}

function GroupNameField({ name, onCommit, onCancel }: GroupNameFieldProps) {
  const [isBlank, setBlank] = useState(false);
  return (
    <li
      className="note-group__field note-group__field--in-place"
      onInput={({ target }) => setBlank(!(target as HTMLInputElement).value.trim())}
    >
      <NameField
        value={name}
        label={translate('重命名分组')}
        select="all"
        onCommit={onCommit}
        onCancel={onCancel}
      />
      {/* A press on it leaves the field, which is all that it takes. */}
      <Button size="small" tabIndex={-1} disabled={isBlank}>
        {translate('确定')}
      </Button>
    </li>
  );
}
