import { File, Folder } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import type { FolderListing } from '../../dialogMessages';

type Entry = FolderListing['entries'][number];

const rowHeight = 32;
/** Letters typed closer together than this belong to one name. */
const typingPauseMs = 800;

interface FileListProps {
  label: string;
  entries: readonly Entry[];
  selected: readonly string[];
  multiple: boolean;
  takesFocus: boolean;
  select(names: readonly string[]): void;
  open(entry: Entry): void;
}

/** A folder's content. Only the rows in view exist, as a folder can hold any number of files. */
export function FileList({ label, entries, selected, multiple, takesFocus, select, open }: FileListProps) {
  const box = useRef<HTMLDivElement>(null);
  const typed = useRef({ text: '', at: 0 });
  const anchor = useRef(0);
  const [cursor, setCursor] = useState(-1);
  const [view, setView] = useState({ top: 0, height: 0 });

  const measure = () => setView({ top: box.current!.scrollTop, height: box.current!.clientHeight });
  useLayoutEffect(() => {
    measure();
    addEventListener('resize', measure);
    return () => removeEventListener('resize', measure);
  }, []);
  useEffect(() => {
    if (takesFocus) box.current!.focus();
  }, [takesFocus]);

  function goTo(index: number, { extends: isExtending = false, toggles = false } = {}) {
    const entry = entries[index];
    if (!entry) return;
    setCursor(index);
    const top = index * rowHeight;
    const { scrollTop, clientHeight } = box.current!;
    box.current!.scrollTop = Math.min(top, Math.max(scrollTop, top + rowHeight - clientHeight));
    if (multiple && isExtending) {
      const [from, to] = [Math.min(anchor.current, index), Math.max(anchor.current, index)];
      return select(entries.slice(from, to + 1).map(({ name }) => name));
    }
    anchor.current = index;
    if (!multiple || !toggles) return select([entry.name]);
    select(
      selected.includes(entry.name)
        ? selected.filter(name => name !== entry.name)
        : [...selected, entry.name],
    );
  }

  function findTyped(letter: string): void {
    const now = performance.now();
    const isNew = now - typed.current.at > typingPauseMs;
    typed.current = { text: (isNew ? '' : typed.current.text) + letter.toLowerCase(), at: now };
    goTo(entries.findIndex(({ name }) => name.toLowerCase().startsWith(typed.current.text)));
  }

  function onKeyDown(event: KeyboardEvent): void {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    const page = Math.max(1, Math.floor(view.height / rowHeight) - 1);
    const last = entries.length - 1;
    const targets: Record<string, number> = {
      ArrowDown: Math.min(last, cursor + 1),
      ArrowUp: Math.max(0, cursor - 1),
      PageDown: Math.min(last, cursor + page),
      PageUp: Math.max(0, cursor - page),
      Home: 0,
      End: last,
    };
    const target = targets[key];
    if (target !== undefined && !altKey) goTo(target, { extends: shiftKey });
    else if (key === 'Enter' && entries[cursor]) open(entries[cursor]);
    else if (key === 'a' && ctrlKey && multiple) select(entries.map(({ name }) => name));
    else if (key.length === 1 && !ctrlKey && !altKey && !metaKey) findTyped(key);
    else return;
    event.preventDefault();
  }

  const onClick = (index: number) => (event: MouseEvent) =>
    goTo(index, { extends: event.shiftKey, toggles: event.ctrlKey });

  const first = Math.max(0, Math.floor(view.top / rowHeight) - 4);
  const shown = entries.slice(first, first + Math.ceil(view.height / rowHeight) + 8);
  return (
    <div
      ref={box}
      className="list"
      role="listbox"
      tabIndex={0}
      aria-label={label}
      aria-multiselectable={multiple}
      aria-activedescendant={cursor < 0 ? undefined : `row-${cursor}`}
      onScroll={measure}
      onKeyDown={onKeyDown}
    >
      <div className="list__rows" style={{ height: entries.length * rowHeight }}>
        {shown.map((entry, offset) => {
          const index = first + offset;
          return (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the list itself takes the keys
            <div
              key={entry.name}
              id={`row-${index}`}
              className="list__row"
              role="option"
              tabIndex={-1}
              aria-selected={selected.includes(entry.name)}
              data-cursor={index === cursor || undefined}
              style={{ top: index * rowHeight }}
              onClick={onClick(index)}
              onDoubleClick={() => open(entry)}
            >
              {entry.isFolder ? (
                <Folder className="list__folder" size={18} strokeWidth={1.75} aria-hidden />
              ) : (
                <File className="list__file" size={18} strokeWidth={1.75} aria-hidden />
              )}
              <span className="list__name">{entry.name}</span>
            </div>
          );
        })}
      </div>
    </div>
  );
}
