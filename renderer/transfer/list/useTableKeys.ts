import type { RefObject } from 'react';
import { rowIdOf } from '../../fileList/controls/rowEvents';
import type { RowFocus } from '../../fileList/rows/RowFocus';
import { stepOfKey } from '../../fileList/rows/stepOfKey';
import { useFileShortcuts } from '../../fileList/rows/useFileShortcuts';
import type { RowIds } from '../../fileList/rows/useRowSelection';
import { usePageKeys } from '../../foundation/page/usePageKeys';
import type { TransferSelection } from './useTransferSelection';

interface TableKeysOptions {
  body: RefObject<HTMLElement | null>;
  rows: RowIds;
  rowHeight: number;
  focus: RowFocus;
  selection: TransferSelection;
  scrollToIndex: (index: number, align: 'nearest') => void;
}

/**
 * Up and down lead from row to row, left and right to what a row has to press. Space selects the row, Escape lets go of
 * all that are selected.
 */
export function useTableKeys({ body, rows, rowHeight, focus, selection, scrollToIndex }: TableKeysOptions) {
  useFileShortcuts({ onSelectAll: selection.toggleAll });
  usePageKeys(event => {
    const { key, defaultPrevented, ctrlKey, metaKey, altKey } = event;
    const target = event.target as HTMLElement;
    // Where nobody has the focus, the keys are for the list.
    const isHere = target === document.body || body.current?.contains(target);
    if (!isHere || defaultPrevented || ctrlKey || metaKey || altKey) return;
    if (key === 'Escape') selection.clear();
    const row = target.closest<HTMLElement>('[data-row-id]');
    if (key === ' ' && target === row) {
      event.preventDefault();
      selection.toggle(rowIdOf(row)!);
    }
    if (row && (key === 'ArrowRight' || key === 'ArrowLeft')) {
      event.preventDefault();
      controlBeside(target, row, key === 'ArrowRight' ? 1 : -1)?.focus();
      return;
    }
    const step = stepOfKey(key, { container: body.current, rowHeight });
    if (step === undefined || rows.count === 0) return;
    event.preventDefault();
    if (row) focus.choose(rowIdOf(row)!);
    const next = focus.indexAfter(step);
    scrollToIndex(next, 'nearest');
    focus.take(rows.idAt(next));
  });
}

/** Before the first control comes the row itself. */
function controlBeside(target: HTMLElement, row: HTMLElement, step: number): HTMLElement | undefined {
  const stops = [row, ...row.querySelectorAll<HTMLElement>('button')];
  return stops[stops.indexOf(target) + step];
}
