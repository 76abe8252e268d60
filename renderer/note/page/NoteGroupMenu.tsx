import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { ConfirmDialog, EllipsisText, KitIcon, Popover } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { noteRecycleGroup } from '../noteSlice';
import type { NoteGroup } from '../records';
import {
  useAllNotesTotal,
  useNoteGroups,
  useNoteListInitialized,
  useNoteTotalCount,
  useSelectedNoteGroupId,
} from '../selectors';
import { useNotes } from '../service/useNotes';
import { NoteGroupChoice } from './NoteGroupChoice';
import { noteGroupDisplayName, placesOf } from './noteGroups';
import './NoteGroupMenu.css';

/** Names the group whose notes are listed, and leads to the others. */
export function NoteGroupMenu() {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const groups = placesOf(useNoteGroups());
  const selectedId = useSelectedNoteGroupId();
  const totalCount = useNoteTotalCount();
  const allNotesTotal = useAllNotesTotal();
  const isInitialized = useNoteListInitialized();
  const group = groups.find(({ groupId }) => groupId === selectedId);
  const [name, count] =
    selectedId === noteRecycleGroup.id
      ? [translate('最近删除'), totalCount]
      : group
        ? [noteGroupDisplayName(group.groupName), group.noteCount]
        : [translate('全部笔记'), selectedId === 0 ? allNotesTotal : 0];
  /** The group that the user is asked about. */
  const [deleted, setDeleted] = useState<NoteGroup>();
  const { deleteGroup } = useNotes();
  const close = () => setOpen(false);

  return (
    <>
      <h2 className="note-groups-head">
        <button
          ref={button}
          type="button"
          className="note-groups-head__button"
          aria-haspopup="dialog"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          <EllipsisText text={name} />
          {(isInitialized || count > 0) && <span className="note-groups-head__count">({count})</span>}
          <KitIcon id="chevron-down" size={16} />
        </button>
      </h2>
      <Popover open={isOpen} anchor={button} label={translate('笔记分组')} onClose={close}>
        <NoteGroupChoice groups={groups} selectedId={selectedId} onDelete={setDeleted} onClose={close} />
      </Popover>
      {deleted && (
        <ConfirmDialog
          open
          title={translate('删除分组')}
          content={translate('确定要删除分组「{{groupName}}」吗？分组内的笔记会移动到「未分组」。', {
            groupName: deleted.groupName,
          })}
          okText={translate('删除')}
          busy={deleteGroup.state.status === 'pending'}
          onConfirm={async () => {
            await attempt(() => deleteGroup.runOrThrow(deleted.groupId), translate('删除分组失败'));
            setDeleted(undefined);
          }}
          onCancel={() => setDeleted(undefined)}
        />
      )}
    </>
  );
}
