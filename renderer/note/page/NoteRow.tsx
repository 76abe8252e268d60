import { memo, type ReactNode } from 'react';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { entryAttributes } from '../../fileList/controls/fileEntry';
import { gridRoles } from '../../fileList/controls/gridRoles';
import { translate } from '../../foundation/i18n/i18n';
import { EllipsisText, joinClasses, Tag } from '../../kit';
import type { NoteItem } from '../records';
import './NoteRow.css';

interface NoteRowProps {
  note: NoteItem;
  /** When it was changed, or when it will be gone. */
  timeText: string;
  rowIndex: number;
  isSelected: boolean;
  hasMenu: boolean;
  /** Stands in place of the title while that is edited. */
  nameField?: ReactNode;
}

export const noteRowHeight = 64;

export const NoteRow = memo(function NoteRow(props: NoteRowProps) {
  const { note, timeText, isSelected } = props;
  const title = note.title || translate('无标题笔记');
  const isMarkdown = note.editorType === 'markdown';
  return (
    <div
      {...entryAttributes({
        id: note.key,
        name: title,
        typeText: isMarkdown ? 'Markdown' : undefined,
        timeText,
        selected: isSelected,
        rowIndex: props.rowIndex,
      })}
      {...gridRoles.row}
      className={joinClasses('note-row', props.hasMenu && 'note-row--menu')}
      style={{ height: noteRowHeight }}
    >
      <div {...gridRoles.cell} className="note-row__text">
        {props.nameField || <EllipsisText text={title} />}
        <div className="note-row__more">
          {isMarkdown && <Tag text="MD" />}
          {timeText}
        </div>
      </div>
      {note.thumbUrl && <FileThumb src={note.thumbUrl} fallbackType="note" size={40} />}
    </div>
  );
});
