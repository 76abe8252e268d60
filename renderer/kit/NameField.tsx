import { type RefObject, type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { isComposing } from './composing';
import { Input } from './Input';
import { joinClasses } from './joinClasses';
import './NameField.css';

interface NameFieldProps {
  value: string;
  label: string;
  /** What is selected at first: the name up to its last dot, or all of it. */
  select: 'stem' | 'all';
  /** "small" is for names below pictures. */
  size?: 'medium' | 'small';
  error?: string;
  /** Holds what was typed while the field is away, as when a long list is scrolled on. */
  draft?: RefObject<string | undefined>;
  /**
   * The field was left, also by Enter. Blanks at either end count only in a name that was left as it is. Whoever
   * refuses the name goes on showing the field.
   */
  onCommit: (name: string) => void;
  onCancel: () => void;
}

const stay = (event: SyntheticEvent) => event.stopPropagation();

/** A name that is edited in its place. The row or card around it doesn't notice clicks and keys. */
export function NameField({ value, label, select, size, error, draft, onCommit, onCancel }: NameFieldProps) {
  const [typed, setTyped] = useState(draft?.current);
  // Somebody may give the file another name elsewhere before anything is typed here.
  const name = typed ?? value;
  const field = useRef<HTMLInputElement>(null);
  const cancelled = useRef(false);

  useEffect(() => {
    const dot = select === 'stem' ? value.lastIndexOf('.') : -1;
    const ending = dot > 0 ? value.slice(dot) : '';
    const end = name.length - (name.endsWith(ending) ? ending.length : 0);
    // A menu that led here gives the focus back while it closes, and the field would count as left.
    queueMicrotask(() => {
      field.current?.focus();
      // The next letter replaces the old name, but goes on with a new one.
      field.current?.setSelectionRange(typed === undefined ? 0 : end, end);
    });
  }, []);

  const leave = (soon: (focus: () => void) => void) => {
    if (document.activeElement !== field.current) return;
    field.current?.blur();
    // It is still there when the name was refused.
    soon(() => field.current?.focus());
  };

  useEffect(() => {
    // Buttons take no focus from whoever presses them, but the field is left all the same.
    const press = ({ target }: MouseEvent) => target !== field.current && leave(setTimeout);
    document.addEventListener('mousedown', press);
    return () => document.removeEventListener('mousedown', press);
  }, []);

  return (
    <Input
      ref={field}
      className={joinClasses('lu-name-field', size === 'small' && 'lu-name-field--small')}
      value={name}
      onChange={text => {
        setTyped(text);
        if (draft) draft.current = text;
      }}
      aria-label={label}
      error={error}
      // Before the next key, which is typed into the field.
      onEnter={() => leave(queueMicrotask)}
      onKeyDown={event => {
        event.stopPropagation();
        if (event.key !== 'Escape' || isComposing(event)) return;
        cancelled.current = true;
        field.current?.blur();
      }}
      onBlur={({ target }) => {
        // Another window came to the front, and the field still has this one's focus.
        if (document.activeElement === target) return;
        if (cancelled.current) onCancel();
        else onCommit(name === value ? name : name.trim());
      }}
      onClick={stay}
      onDoubleClick={stay}
      onPointerDown={stay}
      onMouseDown={stay}
    />
  );
}
