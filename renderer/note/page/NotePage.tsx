import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { translate } from '../../foundation/i18n/i18n';
import { useRefreshShortcut } from '../../foundation/page/useRefreshShortcut';
import { EmptyState } from '../../kit';
import type { MarkdownMode } from '../editors/MarkdownNoteEditor';
import { noteRecycleGroup } from '../noteSlice';
import {
  useNoteList,
  useNoteListFinished,
  useNoteListInitialized,
  useSelectedNote,
  useSelectedNoteGroupId,
  useSelectedNoteId,
} from '../selectors';
import { useNotes } from '../service/useNotes';
import { NoteEditorPane } from './NoteEditorPane';
import { NoteGroupMenu } from './NoteGroupMenu';
import { NoteList } from './NoteList';
import { NotePageActions } from './NotePageActions';
import { RetentionNotice } from './RetentionNotice';
import { useNoteActions } from './useNoteActions';
import './NotePage.css';

/** The notes of the account: their list, and the open one in its editor. */
export function NotePage() {
  const { loadNotes, loadMore, loadGroups, selectNote } = useNotes();
  /** What was asked for last: a failure is about that. */
  const [asked, setAsked] = useState<'list' | 'more'>('list');
  const notes = useNoteList();
  const selectedId = useSelectedNoteId();
  const selected = useSelectedNote();
  const isInitialized = useNoteListInitialized();
  const isFinished = useNoteListFinished();
  const isRecycle = useSelectedNoteGroupId() === noteRecycleGroup.id;
  const { actions, dialogs, startedKey, endStart } = useNoteActions();
  const [mdMode, setMdMode] = useState<MarkdownMode>('edit');
  const navigate = useNavigate();
  const pane = useRef<HTMLElement>(null);

  const load = async () => {
    setAsked('list');
    void loadGroups.run().catch(() => {});
    await loadNotes.run().catch(() => {});
  };
  const more = async () => {
    setAsked('more');
    await loadMore.run().catch(() => {});
  };
  const start = useEffectEvent(() => void (isInitialized || load()));
  useEffect(() => start(), []);
  useRefreshShortcut(() => void load());

  const firstId = notes[0]?.noteId;
  useEffect(() => {
    if (firstId !== undefined && selectedId === null) selectNote(firstId);
  }, [firstId, selectedId, selectNote]);

  const write = () => {
    const text = pane.current?.querySelector<HTMLElement>('[contenteditable="true"]');
    text?.focus();
    return text;
  };
  /** Somebody wants to write in a note whose text is still on its way. */
  const awaited = useRef<{ key: string; focused: Element | null }>(undefined);
  const enter = () => {
    awaited.current =
      write() || !selected ? undefined : { key: selected.key, focused: document.activeElement };
  };
  const goOn = useEffectEvent(() => {
    const wish = awaited.current;
    awaited.current = undefined;
    if (wish && wish.key === selected?.key && wish.focused === document.activeElement) write();
  });
  const hasText = selected?.contentFetched;
  useEffect(() => {
    if (hasText) goOn();
  }, [hasText]);
  const begunKey = selected?.key === startedKey ? startedKey : undefined;
  // Nobody can write in a preview.
  const shownMode = begunKey !== undefined && mdMode === 'preview' ? 'edit' : mdMode;
  const begin = useEffectEvent(() => {
    setMdMode(shownMode);
    const text = write();
    // The first letters take the place of the words that a new note comes with; later ones are added to what is there.
    if (text) getSelection()?.selectAllChildren(text);
    endStart();
  });
  useEffect(() => {
    if (begunKey !== undefined) begin();
  }, [begunKey]);

  return (
    <div className="vd-note-page">
      <PageHeader
        titleSlot={
          <Breadcrumb
            items={[
              { key: 'home', label: translate('首页'), onClick: () => void navigate('/') },
              { key: 'notes', label: translate('笔记') },
            ]}
          />
        }
        actionsSlot={<NotePageActions isRecycle={isRecycle} actions={actions} />}
      />
      <div className="vd-note-page__content">
        <section className="note-list" aria-label={translate('笔记')}>
          <NoteGroupMenu />
          {isRecycle && <RetentionNotice />}
          <NoteList
            isRecycle={isRecycle}
            lacksMore={asked === 'more'}
            actions={actions}
            onRetry={load}
            onMore={more}
            onWrite={enter}
          />
        </section>
        <section ref={pane} className="note-pane" aria-label={selected?.title}>
          {selected ? (
            <NoteEditorPane
              key={`${selected.key} ${isRecycle}`}
              note={selected}
              readOnly={isRecycle}
              mdMode={shownMode}
              onMdModeChange={setMdMode}
              onChangeGroup={() => actions.changeGroup(selected)}
            />
          ) : (
            isInitialized &&
            (isFinished && !notes.length ? (
              <EmptyState
                title={translate('暂无笔记')}
                hint={isRecycle ? undefined : translate('请点击右上角的&quot;新建笔记&quot;按钮添加')}
              />
            ) : (
              <EmptyState title={translate('选择一篇笔记开始编辑')} />
            ))
          )}
        </section>
      </div>
      {dialogs}
    </div>
  );
}
