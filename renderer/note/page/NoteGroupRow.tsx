import type { ReactNode, Ref } from 'react';
import { EllipsisText, joinClasses, KitIcon } from '../../kit';
import './NoteGroupRow.css';

interface NoteGroupRowProps {
  ref?: Ref<HTMLButtonElement>;
  name: string;
  /** Not known of the deleted notes. */
  count?: number;
  isChosen: boolean;
  /** Stands after the name. */
  note?: string;
  /** In place of the count while the row is pointed at. */
  actions?: ReactNode;
  onChoose: () => void;
}

/** A group in a list where one of them is chosen. */
export const NoteGroupRow = ({ ref, name, count, isChosen, note, actions, onChoose }: NoteGroupRowProps) => (
  <li className={joinClasses('note-group', actions !== undefined && 'note-group--with-actions')}>
    <button ref={ref} type="button" className="note-group__choice" aria-pressed={isChosen} onClick={onChoose}>
      <span className="note-group__check">{isChosen && <KitIcon id="check" size={16} />}</span>
      <EllipsisText text={name} />
      {note}
      <span className="note-group__count">{count}</span>
    </button>
    {actions && <span className="note-group__actions">{actions}</span>}
  </li>
);
