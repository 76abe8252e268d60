import { type MouseEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { gridRoles, gridSize } from '../../fileList/controls/gridRoles';
import { ListBody } from '../../fileList/controls/ListBody';
import { ListContent } from '../../fileList/controls/ListContent';
import { ListEnd } from '../../fileList/controls/ListEnd';
import { isControl, rowIdOf, useRowEvents } from '../../fileList/controls/rowEvents';
import { useDayBounds } from '../../fileList/rows/useDayBounds';
import { useEditedName } from '../../fileList/rows/useEditedName';
import { usePageShortcuts } from '../../fileList/rows/usePageShortcuts';
import { useRowFocus } from '../../fileList/rows/useRowFocus';
import { useRowKeys } from '../../fileList/rows/useRowKeys';
import { indexOfRow, type RowIds } from '../../fileList/rows/useRowSelection';
import { useVirtualWindow } from '../../fileList/useVirtualWindow';
import { translate } from '../../foundation/i18n/i18n';
import { useRetries } from '../../foundation/network/useRetries';
import { Menu, NameField } from '../../kit';
import type { NoteItem } from '../records';
import {
  useNoteList,
  useNoteListError,
  useNoteListFinished,
  useNoteListInitialized,
  useNoteListLoading,
  useNoteTotalCount,
  useSelectedNote,
} from '../selectors';
import { useNotes } from '../service/useNotes';
import { NoteRow, noteRowHeight } from './NoteRow';
import { noteMenuOf } from './noteMenu';
import { formatNoteListTime, noteDaysLeftLabel } from './noteTimes';
import type { NoteActions } from './useNoteActions';

interface NoteListProps {
  /** The notes are deleted ones. */
  isRecycle: boolean;
  actions: NoteActions;
  /** A failure is only about those that would come next. */
  lacksMore: boolean;
  onRetry: () => unknown;
  onMore: () => unknown;
  /** The keys go on in the text of the open note. */
  onWrite: () => void;
}

const nothingSelected: ReadonlySet<string> = new Set();

/** The notes of a group, of which one is open. */
export function NoteList({ isRecycle, actions, onRetry, onMore, onWrite, ...props }: NoteListProps) {
  const notes = useNoteList();
  const selected = useSelectedNote();
  const isLoading = useNoteListLoading();
  const isInitialized = useNoteListInitialized();
  const isFinished = useNoteListFinished();
  const error = useNoteListError();
  const totalCount = useNoteTotalCount();
  const { updateNote, saveNote } = useNotes();
  const lacksMore = notes.length > 0 && props.lacksMore;
  const retry = lacksMore ? onMore : onRetry;
  useRetries(error !== undefined ? 'failed' : isLoading ? 'other' : 'done', retry);
  const bounds = useDayBounds();
  const [menu, setMenu] = useState<{ position: { x: number; y: number }; key: string }>();
  const { editedId, draft, startEditing, stopEditing } = useEditedName();

  const body = useRef<HTMLDivElement>(null);
  const rows = useMemo(
    (): RowIds => ({ count: notes.length, idAt: index => notes[index]?.key ?? '' }),
    [notes],
  );
  const shown = useVirtualWindow(body, { count: rows.count, columns: 1, rowHeight: noteRowHeight });
  const { startIndex, scrollToIndex } = shown;
  const noteOf = (key: string | undefined) => notes.find(note => note.key === key);
  const select = (key: string) => {
    const note = noteOf(key);
    if (note) actions.select(note);
  };

  const focus = useRowFocus(body, rows);
  useRowKeys({
    container: body,
    rows,
    columns: 1,
    rowHeight: noteRowHeight,
    focus,
    selection: { selected: nothingSelected, clear: () => {}, moveTo: select },
    scrollToIndex,
  });
  const events = useRowEvents({ onClick: select, onOpen: select, onEnter: onWrite });
  const ask = isRecycle ? actions.askToClear : actions.askToDelete;
  usePageShortcuts({
    onRename: () => selected && !isRecycle && startEditing(selected.key),
    onDelete: () => selected && ask(selected),
  });

  // Another page may have chosen it, or it is new.
  const selectedKey = selected?.key;
  const showSelected = useEffectEvent(() => {
    const index = indexOfRow(rows, selectedKey);
    if (index < 0) return;
    focus.choose(rows.idAt(index));
    focus.settle();
    scrollToIndex(index, 'nearest');
  });
  useEffect(() => showSelected(), [selectedKey]);

  const rename = (note: NoteItem, title: string) => {
    stopEditing();
    if (!title || title === note.title) return;
    updateNote(note.noteId, { title });
    if (note.serverId) void saveNote.run(note.noteId).catch(() => {});
  };
  const openMenu = (event: MouseEvent) => {
    const key = rowIdOf(event.target);
    if (key === undefined || isControl(event.target)) return;
    event.preventDefault();
    setMenu({ position: { x: event.clientX, y: event.clientY }, key });
  };
  const menuNote = noteOf(menu?.key);

  return (
    <>
      <ListContent
        count={rows.count}
        isLoading={isLoading || !isInitialized}
        failure={
          error === undefined || lacksMore
            ? undefined
            : { message: translate('笔记列表加载失败'), reason: error }
        }
        empty={{ picture: null, title: translate('暂无笔记') }}
        onRetry={onRetry}
      >
        <ListBody
          bodyRef={body}
          bodyEvents={{
            ...events,
            onFocus: focus.events.onFocus,
            onMouseDown: focus.events.onMouseDown,
            onContextMenu: openMenu,
          }}
          attributes={{
            ...gridRoles.plainGrid,
            ...gridSize({ label: translate('笔记'), rowCount: totalCount }),
          }}
          margin={20}
          spacers={shown}
          end={
            <ListEnd
              count={rows.count}
              isLoading={isLoading}
              isFinished={isFinished}
              error={error}
              endText={translate('已加载全部')}
              onMore={onMore}
              onRetry={retry}
            />
          }
        >
          {notes.slice(startIndex, shown.endIndex).map((note, place) => (
            <NoteRow
              key={note.key}
              note={note}
              timeText={
                isRecycle ? noteDaysLeftLabel(note.clearTime) : formatNoteListTime(note.updatedAt, bounds)
              }
              rowIndex={startIndex + place + 1}
              isSelected={note === selected}
              hasMenu={note === menuNote}
              nameField={
                note.key === editedId && (
                  <NameField
                    value={note.title}
                    label={translate('重命名')}
                    select="all"
                    draft={draft}
                    onCommit={title => rename(note, title)}
                    onCancel={stopEditing}
                  />
                )
              }
            />
          ))}
        </ListBody>
      </ListContent>
      <Menu
        open={menuNote !== undefined}
        position={menu?.position}
        items={menuNote ? noteMenuOf(menuNote, { isRecycle, actions, startEditing }) : []}
        onClose={() => setMenu(undefined)}
      />
    </>
  );
}
