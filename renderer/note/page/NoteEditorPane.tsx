import { useEffect, useEffectEvent } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { useRetries } from '../../foundation/network/useRetries';
import { Button, KitIcon, LoadErrorState, Loading, Tooltip } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { type MarkdownMode, MarkdownNoteEditor } from '../editors/MarkdownNoteEditor';
import { RichTextNoteEditor } from '../editors/RichTextNoteEditor';
import type { NoteItem } from '../records';
import { useNoteGroups, useSavingNoteId } from '../selectors';
import { useNotes } from '../service/useNotes';
import { groupOfNote, noteGroupDisplayName, placesOf } from './noteGroups';
import './NoteEditorPane.css';

/** In milliseconds: most bodies come sooner. */
const patience = 300;

interface NoteEditorPaneProps {
  note: NoteItem;
  /** It is a deleted one. */
  readOnly: boolean;
  mdMode: MarkdownMode;
  onMdModeChange: (mode: MarkdownMode) => void;
  onChangeGroup: () => void;
}

/** The open note. Another one needs another pane, by its `key`. */
export function NoteEditorPane({
  note,
  readOnly,
  mdMode,
  onMdModeChange,
  onChangeGroup,
}: NoteEditorPaneProps) {
  const { loadDetail, catchUp, updateNote } = useNotes();
  const { noteId, content, contentFetched, editorType } = note;
  const load = () => loadDetail.run(noteId).catch(() => {});
  const refresh = useEffectEvent(() => void load());
  // Somebody may have changed it elsewhere.
  useEffect(() => {
    const hear = () => refresh();
    hear();
    window.addEventListener('focus', hear);
    return () => window.removeEventListener('focus', hear);
  }, []);

  const { status, errorMessage } = loadDetail.state;
  useRetries(contentFetched ? 'done' : status === 'rejected' ? 'failed' : 'other', load);

  if (!contentFetched) {
    return status === 'rejected' ? (
      <LoadErrorState message={translate('笔记加载失败')} hint={errorMessage} onRetry={load} />
    ) : (
      <Loading text={translate('加载中...')} delay={patience} />
    );
  }
  const writing = {
    onWrite: () => catchUp(noteId),
    onChange: (text: string, before: string) => updateNote(noteId, { content: text }, before),
  };
  return (
    <>
      {!readOnly && <NoteTools note={note} onChangeGroup={onChangeGroup} />}
      {editorType === 'markdown' ? (
        <MarkdownNoteEditor
          value={content}
          readOnly={readOnly}
          mode={mdMode}
          onModeChange={onMdModeChange}
          {...writing}
        />
      ) : (
        <RichTextNoteEditor value={content} readOnly={readOnly} {...writing} />
      )}
    </>
  );
}

interface NoteToolsProps {
  note: NoteItem;
  onChangeGroup: () => void;
}

/** Stands on one line with the tools of the editor. */
function NoteTools({ note, onChangeGroup }: NoteToolsProps) {
  const groups = placesOf(useNoteGroups());
  const group = groupOfNote(groups, note.groupId);
  return (
    <>
      <Tooltip text={translate('更改分组')}>
        <Button
          className="note-pane__group"
          variant="text"
          size="small"
          aria-description={translate('更改分组')}
          onClick={onChangeGroup}
        >
          <span className="lu-ellipsis">
            {group ? noteGroupDisplayName(group.groupName) : translate('未分组')}
          </span>
          <KitIcon id="chevron-down" size={16} />
        </Button>
      </Tooltip>
      <SaveButton note={note} />
    </>
  );
}

/** Says whether the note is saved, and saves it at once. */
function SaveButton({ note: { noteId, dirty } }: { note: NoteItem }) {
  const { saveNote } = useNotes();
  const isSaving = useSavingNoteId() === noteId;
  const save = () => attempt(() => saveNote.runOrThrow(noteId), translate('修改笔记失败'));
  return (
    <Button
      className="note-pane__save"
      variant="text"
      size="small"
      icon={dirty ? undefined : 'check'}
      loading={isSaving}
      onClick={() => dirty && !isSaving && void save()}
    >
      {isSaving ? translate('保存中...') : dirty ? translate('保存') : translate('已保存')}
    </Button>
  );
}
