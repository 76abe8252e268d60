import type { RefObject } from 'react';
import { usePageKeys } from '../../foundation/page/usePageKeys';
import { isControl } from '../controls/rowEvents';
import type { RowFocus } from './RowFocus';
import { stepOfKey } from './stepOfKey';
import type { RowIds, RowSelection } from './useRowSelection';

export interface RowKeysOptions {
  container: RefObject<HTMLElement | null>;
  rows: RowIds;
  columns: number;
  rowHeight: number;
  /** Where a step leads that isn't simply counted. */
  go?: (index: number, step: number) => number;
  focus: RowFocus;
  selection?: Pick<RowSelection, 'selected' | 'clear' | 'moveTo'>;
  scrollToIndex: (index: number, align: 'nearest') => void;
}

/**
 * The arrow keys walk through a list, also past the rows that are drawn, and select where they come; with Ctrl they
 * only walk. Escape lets go of what is selected.
 */
export function useRowKeys(options: RowKeysOptions): void {
  const { container, rows, columns, rowHeight, focus, selection, scrollToIndex } = options;
  usePageKeys(event => {
    const { key, target, shiftKey, ctrlKey, metaKey, altKey, defaultPrevented } = event;
    // Where nobody has the focus, the keys are for the list.
    const isHere = target === document.body || container.current?.contains(target as Node);
    if (!isHere || isControl(target!) || defaultPrevented || altKey) return;
    if (key === 'Escape' && selection?.selected.size) {
      event.preventDefault();
      selection.clear();
    }
    const step = stepOfKey(key, { container: container.current, rowHeight, columns });
    if (step === undefined || rows.count === 0) return;
    event.preventDefault();
    const next = focus.indexAfter(step, options.go);
    const id = rows.idAt(next);
    if (shiftKey || !(ctrlKey || metaKey)) selection?.moveTo(id, shiftKey);
    scrollToIndex(next, 'nearest');
    focus.take(id);
  });
}
