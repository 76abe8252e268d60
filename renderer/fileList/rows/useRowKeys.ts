import { type RefObject, useEffect, useRef } from 'react';
import { usePageKeys } from '../../foundation/page/usePageKeys';
import { isControl, rowIdOf } from '../controls/rowEvents';
import { indexOfRow, type RowIds, type RowSelection } from './useRowSelection';

interface RowKeysOptions {
  container: RefObject<HTMLElement | null>;
  rows: RowIds;
  columns: number;
  selection: RowSelection;
  scrollToIndex: (index: number, align: 'nearest') => void;
}

/** By how many rows or cards a key moves. */
const stepOf = (key: string, columns: number): number | undefined =>
  ({
    ArrowUp: -columns,
    ArrowDown: columns,
    ArrowLeft: columns > 1 ? -1 : undefined,
    ArrowRight: columns > 1 ? 1 : undefined,
    Home: -Infinity,
    End: Infinity,
  })[key];

/** The arrow keys walk through a list, also past the rows that are drawn, and Escape lets go of what is selected. */
export function useRowKeys({ container, rows, columns, selection, scrollToIndex }: RowKeysOptions) {
  /** It may have to be drawn first. */
  const wanted = useRef<string>(undefined);

  usePageKeys(event => {
    const { key, target, shiftKey, ctrlKey, metaKey, altKey, defaultPrevented } = event;
    // A focused row that is scrolled out of view leaves the focus to the page.
    const isHere = target === document.body || container.current?.contains(target as Node);
    if (!isHere || isControl(target!) || defaultPrevented || ctrlKey || metaKey || altKey) return;
    if (key === 'Escape') selection.clear();
    const step = stepOf(key, columns);
    if (step === undefined || rows.count === 0) return;
    event.preventDefault();
    const focused = rowIdOf(target!);
    const wished = focused === undefined ? selection.stepFromAnchor(step) : indexOfRow(rows, focused) + step;
    const next = Math.min(Math.max(wished, 0), rows.count - 1);
    const id = rows.idAt(next);
    selection.moveTo(id, shiftKey);
    scrollToIndex(next, 'nearest');
    wanted.current = id;
  });

  const focusWanted = () => {
    if (wanted.current === undefined) return;
    const row = container.current?.querySelector<HTMLElement>(
      `[data-row-id="${CSS.escape(wanted.current)}"]`,
    );
    if (!row) return;
    row.focus({ preventScroll: true });
    wanted.current = undefined;
  };
  useEffect(focusWanted);

  /** Where the keys go on, unless the user has gone elsewhere. */
  return (id: string) => {
    if (document.activeElement !== document.body) return;
    wanted.current = id;
    focusWanted();
  };
}
