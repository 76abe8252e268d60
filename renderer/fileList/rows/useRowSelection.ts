import { useMemo, useRef, useState } from 'react';
import type { Modifiers } from '../controls/rowEvents';

/** The rows of a list, which may be too many to make all their ids at every change. */
export interface RowIds {
  count: number;
  idAt: (index: number) => string;
}

export function indexOfRow({ count, idAt }: RowIds, id: string | undefined): number {
  for (let index = 0; index < count; index += 1) if (idAt(index) === id) return index;
  return -1;
}

export type Selected = ReadonlySet<string>;
const none: Selected = new Set();
const letGo: Selected = new Set();

/** Somebody has just given up what was selected. */
export const isLetGo = (selected: Selected): boolean => selected === letGo;

export type RowSelection = ReturnType<typeof useRowSelection>;

/** Which rows of a list are selected, and how clicks and keys change that. The functions stay the same. */
export function useRowSelection(rows: RowIds) {
  const [selected, setSelected] = useState(none);
  const newest = useRef(rows);
  newest.current = rows;
  const changes = useMemo(() => selectionChanges(() => newest.current, setSelected), []);
  return useMemo(() => ({ selected, ...changes }), [selected, changes]);
}

function selectionChanges(rows: () => RowIds, change: (next: (selected: Selected) => Selected) => void) {
  /** The row that was chosen last, where a range begins. */
  let anchor: string | undefined;
  /** A row that was selected without a click. The first click on it keeps it selected. */
  let offered: string | undefined;

  /** Adds the rows between the two, both included. */
  const withRange = (selected: Selected, from: number, to: number): Selected => {
    const { idAt } = rows();
    const ids = new Set(selected);
    for (let index = Math.min(from, to); index <= Math.max(from, to); index += 1) ids.add(idAt(index));
    return ids;
  };
  const toggle = (id: string) =>
    change(selected => {
      const toggled = new Set(selected);
      if (!toggled.delete(id)) toggled.add(id);
      return toggled;
    });

  return {
    toggle,
    clear: () => change(selected => (selected.size ? letGo : selected)),
    letGoOf: (ids: Selected) => change(selected => new Set([...selected].filter(id => !ids.has(id)))),
    /** For another list. */
    reset(): void {
      anchor = undefined;
      change(() => none);
    },
    set: (ids: Selected) => change(() => ids),
    setAll: (isSelected: boolean) =>
      change(() => (isSelected && rows().count > 0 ? withRange(none, 0, rows().count - 1) : none)),
    /** For a menu on the row, which is about all that are selected if it is one of them. */
    include(id: string): void {
      anchor = id;
      change(selected => (selected.has(id) ? selected : new Set([id])));
    },
    /** Selects a row that has just come, alone. */
    offer(id: string): void {
      anchor = id;
      offered = id;
      change(() => new Set([id]));
    },
    click(id: string, { ctrlKey, metaKey, shiftKey }: Partial<Modifiers> = {}): void {
      const from = shiftKey ? indexOfRow(rows(), anchor) : -1;
      if (from >= 0) {
        const to = indexOfRow(rows(), id);
        change(selected => withRange(selected, from, to));
        return;
      }
      anchor = id;
      const mayLetGo = id !== offered;
      offered = undefined;
      if (ctrlKey || metaKey) toggle(id);
      else change(selected => (mayLetGo && selected.size === 1 && selected.has(id) ? none : new Set([id])));
    },
    /** Selects the row alone, or with Shift all from the anchor to it. */
    moveTo(id: string, isRange: boolean): void {
      const to = indexOfRow(rows(), id);
      const from = isRange ? indexOfRow(rows(), anchor) : -1;
      if (from < 0) anchor = id;
      change(() => withRange(none, from < 0 ? to : from, to));
    },
  };
}
