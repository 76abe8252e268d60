import type { FocusEvent, MouseEvent, RefObject } from 'react';
import { isPageCovered } from '../../foundation/page/blockingOverlay';
import { isControl, rowIdOf } from '../controls/rowEvents';
import { indexOfRow, type RowIds } from './useRowSelection';

/** The page's style hides the ring from whoever uses the pointer. */
const focusOptions = { preventScroll: true, focusVisible: true };

/**
 * One row of a list is the current one: Tab leads to it alone, and keys go on from there. It stays the current one while
 * it isn't drawn, and when it is gone, the next row takes its place. A focus that nobody else has belongs to it.
 */
export class RowFocus {
  private id: string | undefined;
  /** By the person, and not only because another row is gone. */
  private isChosen = false;
  private rows: RowIds = { count: 0, idAt: () => '' };
  private tabStop: HTMLElement | undefined;

  /** The element holds the rows. */
  constructor(private readonly container: RefObject<HTMLElement | null>) {}

  /** Without scrolling there. */
  choose(id: string): void {
    this.id = id;
    this.isChosen = true;
  }

  /** Gives it the focus, as soon as it is drawn. */
  take(id: string): void {
    this.choose(id);
    this.find(id)?.focus(focusOptions);
  }

  /** The row that a key leads to. */
  indexAfter(step: number, go = (index: number, step: number) => index + step): number {
    const index = Math.max(indexOfRow(this.rows, this.id), 0);
    const wished = this.isChosen || !Number.isFinite(step) ? go(index, step) : index;
    return Math.min(Math.max(wished, 0), this.rows.count - 1);
  }

  /** After each drawing. */
  follow(rows: RowIds): void {
    if (rows !== this.rows && !this.isIn(rows)) {
      this.id = rows.count > 0 ? rows.idAt(placeLeft(this.id, this.rows, rows)) : undefined;
      this.isChosen = false;
    }
    this.rows = rows;
    this.settle();
  }

  /** Gives the current row what belongs to it. */
  readonly settle = (): void => {
    const list = this.container.current;
    const row = this.find(this.id);
    const next = row ?? list?.querySelector<HTMLElement>('[data-row-id]') ?? undefined;
    if (next !== this.tabStop) {
      if (this.tabStop) this.tabStop.tabIndex = -1;
      if (next) next.tabIndex = 0;
      this.tabStop = next;
    }
    const focused = document.activeElement;
    // While the row isn't drawn, the list itself has the focus.
    const target = row ?? list;
    if (!list || !target || !focused || target === focused) return;
    // Another tab or window may be in use.
    if (!document.hasFocus()) return;
    // The page or dialog around the list has it when nobody else does.
    const isFree = focused.contains(list) || (list.contains(focused) && focused.matches('[data-row-id]'));
    const isCovered = isPageCovered() && !list.closest('[role$="dialog"]');
    if (isFree && !isCovered) target.focus(focusOptions);
  };

  readonly events = {
    /** What stands below a row, and may vanish when it is used, leaves the focus to that row. */
    onFocus: ({ target }: FocusEvent<HTMLElement>): void => {
      const rowId = target.dataset.rowId ?? target.closest<HTMLElement>('[data-below-row]')?.dataset.belowRow;
      if (rowId !== undefined && rowId !== this.id) this.choose(rowId);
    },
    onMouseDown: ({ target }: MouseEvent): void => {
      const id = rowIdOf(target);
      if (id === undefined) return;
      if (isControl(target)) this.take(id);
      else this.choose(id);
    },
  };

  private isIn(rows: RowIds): boolean {
    return this.id !== undefined && (this.find(this.id) !== undefined || indexOfRow(rows, this.id) >= 0);
  }

  private find(id: string | undefined): HTMLElement | undefined {
    if (id === undefined) return undefined;
    return (
      this.container.current?.querySelector<HTMLElement>(`[data-row-id="${CSS.escape(id)}"]`) ?? undefined
    );
  }
}

/** Where the next row stands now that some are gone, this one among them. */
function placeLeft(id: string | undefined, before: RowIds, now: RowIds): number {
  const last = now.count - 1;
  let place = 0;
  for (let index = 0; index < before.count && place < last && before.idAt(index) !== id; index += 1)
    if (before.idAt(index) === now.idAt(place)) place += 1;
  return place;
}
