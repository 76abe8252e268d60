import { useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { tellWaiting } from '../../kit/message/feedbackToast';
import { useShareDialog } from '../../share/dialog/useShareDialog';
import { DeleteNoteDialog } from '../DeleteNoteDialog';
import type { NoteEditorType, NoteItem } from '../records';
import { useNotes } from '../service/useNotes';
import { NoteGroupDialog } from './NoteGroupDialog';

interface Question {
  /** Tells the openings apart. */
  turn: number;
  isOpen: boolean;
  about: 'delete' | 'clear' | 'group';
  /** Whichever is open by the time of the answer. */
  note: NoteItem;
}

export type NoteActions = ReturnType<typeof useNoteActions>['actions'];

/** What can be done with the notes of the page, and the dialogs that belong to it. */
export function useNoteActions() {
  const { selectNote, createNote, deleteNote, restoreNote, permanentDeleteNote, shareNote } = useNotes();
  const { share, dialog: shareDialog } = useShareDialog();
  const [question, setQuestion] = useState<Question>();
  /** A new note, which was made to be written in, until it can be. */
  const [startedKey, setStartedKey] = useState<string>();

  const ask = (about: Question['about']) => (note: NoteItem) => {
    selectNote(note.noteId);
    setQuestion({ turn: (question?.turn ?? 0) + 1, isOpen: true, about, note });
  };
  const close = () => setQuestion(question && { ...question, isOpen: false });
  const remove = (note: NoteItem) =>
    question?.about === 'clear'
      ? attempt(() => permanentDeleteNote.runOrThrow(note.key), translate('永久删除失败'))
      : attempt(() => deleteNote.runOrThrow(note.key), translate('删除笔记失败'));

  return {
    startedKey,
    endStart: () => setStartedKey(undefined),
    actions: {
      select: ({ noteId }: NoteItem) => selectNote(noteId),
      async create(kind: NoteEditorType): Promise<void> {
        await attempt(async () => {
          const note = await createNote.runOrThrow(kind);
          if (!note) return;
          setStartedKey(note.key);
          selectNote(note.noteId);
        }, translate('新建笔记失败'));
      },
      async share(note: NoteItem): Promise<void> {
        selectNote(note.noteId);
        await attempt(async () => {
          const draft = await shareNote.runOrThrow(note.noteId);
          if (draft) share(draft, 'note');
        }, translate('分享失败，请重试'));
      },
      async restore({ noteId }: NoteItem): Promise<void> {
        await tellWaiting(attempt(() => restoreNote.runOrThrow(noteId), translate('还原笔记失败')));
      },
      askToDelete: ask('delete'),
      askToClear: ask('clear'),
      changeGroup: ask('group'),
    },
    dialogs: (
      <>
        {shareDialog}
        {question?.about === 'group' && (
          <NoteGroupDialog key={question.turn} open={question.isOpen} note={question.note} onClose={close} />
        )}
        {question && question.about !== 'group' && (
          <DeleteNoteDialog
            key={question.turn}
            open={question.isOpen}
            isForGood={question.about === 'clear'}
            onDelete={async () => {
              await remove(question.note);
              close();
            }}
            onClose={close}
          />
        )}
      </>
    ),
  };
}
