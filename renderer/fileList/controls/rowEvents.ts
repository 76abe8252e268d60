import { type KeyboardEvent, type MouseEvent, useMemo, useRef } from 'react';

export type Modifiers = Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey'>;

export interface RowEvents {
  /** A click on the row, or Space while it has the focus. */
  onClick: (id: string, keys: Modifiers) => void;
  /** A plain click on its name, or a double-click. */
  onOpen: (id: string) => void;
  onEnter?: (id: string) => void;
  /** A click beside all rows. */
  onBlankClick?: () => void;
}

const controls = 'button, a, input, textarea, [role^="menuitem"]';

/** Whether the pointer or a key acts on something inside a list that has a purpose of its own. */
export const isControl = (target: EventTarget): boolean =>
  target instanceof Element && target.closest(controls) !== null;

/** The row or card that an element belongs to. */
export const rowIdOf = (target: EventTarget): string | undefined =>
  target instanceof Element ? target.closest<HTMLElement>('[data-row-id]')?.dataset.rowId : undefined;

const isName = (target: EventTarget) =>
  target instanceof Element && target.closest('[data-row-name]') !== null;

/** Listens once for all rows and cards of a list: spread the answer over the element that holds them. */
export function useRowEvents(events: RowEvents) {
  const newest = useRef(events);
  newest.current = events;
  const firstClicked = useRef<string>(undefined);

  return useMemo(
    () => ({
      onClick(event: MouseEvent) {
        const { target, detail } = event;
        // What lies under the second click of a double-click may have come there by the first.
        if (isControl(target) || detail > 1) return;
        const id = rowIdOf(target);
        // With a key held, a name selects like the rest of its row.
        const opens = isName(target) && !event.ctrlKey && !event.metaKey && !event.shiftKey;
        firstClicked.current = opens ? undefined : id;
        if (id === undefined) newest.current.onBlankClick?.();
        else if (opens) newest.current.onOpen(id);
        else newest.current.onClick(id, event);
      },
      onDoubleClick({ target, detail }: MouseEvent) {
        const id = rowIdOf(target);
        if (id === undefined || id !== firstClicked.current || detail > 2 || isControl(target)) return;
        newest.current.onOpen(id);
      },
      onKeyDown(event: KeyboardEvent) {
        const { key, target, ctrlKey, metaKey, shiftKey, altKey } = event;
        const id = rowIdOf(target);
        if (id === undefined || isControl(target)) return;
        const isEnter = key === 'Enter' && !(ctrlKey || metaKey || shiftKey || altKey);
        if (!isEnter && key !== ' ') return;
        event.preventDefault();
        if (isEnter) newest.current.onEnter?.(id);
        else newest.current.onClick(id, event);
      },
    }),
    [],
  );
}
