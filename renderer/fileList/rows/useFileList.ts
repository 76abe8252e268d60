import { type MouseEvent, useEffect, useEffectEvent, useRef } from 'react';
import { nextFrame } from '../../kit';
import { isControl, rowIdOf, useRowEvents } from '../controls/rowEvents';
import { useVirtualWindow } from '../useVirtualWindow';
import { placesUnder } from './marqueeGeometry';
import { measureCards } from './measureCards';
import { useGridMetrics } from './useGridMetrics';
import { useMarqueeSelection } from './useMarqueeSelection';
import { useRowFocus } from './useRowFocus';
import { useRowKeys } from './useRowKeys';
import { indexOfRow, type RowIds, type RowSelection } from './useRowSelection';

const listRowHeight = 56;

interface FileListOptions {
  rows: RowIds;
  selection: RowSelection;
  isGrid?: boolean;
  /** Another list, which begins at its top. */
  resetKey?: unknown;
  /** Where keys begin; by default in the first row. */
  startId?: string;
  /** It gets selected as well. */
  onClick?: (id: string) => void;
  onOpen: (id: string) => void;
  /** Enter on the current row opens it, unless it does this. */
  onEnter?: (id: string) => void;
  /** The selection fits when it is called. */
  onMenu?: (position: { x: number; y: number }) => void;
}

/**
 * Makes a list of files usable by pointer and keys, whatever its length. Spread `listProps` over a `FileTable` or
 * `FileGrid`, and draw the rows from `start` to `end`.
 */
export function useFileList(options: FileListOptions) {
  const { rows, selection, isGrid = false, resetKey, startId, onClick, onOpen, onEnter, onMenu } = options;
  const body = useRef<HTMLDivElement>(null);
  const grid = useGridMetrics(body, { active: isGrid && rows.count > 0, resetKey });
  const columns = isGrid ? grid.columns : 1;
  const rowHeight = isGrid ? grid.rowPitch : listRowHeight;
  const { startIndex, endIndex, topSpacer, bottomSpacer, scrollToIndex } = useVirtualWindow(body, {
    count: rows.count,
    columns,
    rowHeight,
    resetKey,
  });

  const events = useRowEvents({
    onClick(id, keys) {
      onClick?.(id);
      selection.click(id, keys);
    },
    onOpen,
    // A key can't open several at once.
    onEnter: onEnter ?? (id => selection.selected.size <= 1 && onOpen(id)),
    onBlankClick: selection.clear,
  });
  const marquee = useMarqueeSelection({
    container: body,
    selected: selection.selected,
    idsUnder(band) {
      const block = measureCards(body.current!, {
        count: rows.count,
        columns,
        rowPitch: rowHeight,
        startIndex,
      });
      return new Set(block && placesUnder(band, block).map(rows.idAt));
    },
    onSelect: selection.set,
    // There the row itself is dragged.
    isCardTarget: target => target.closest('[draggable="true"]') !== null,
    layoutKey: rows,
  });
  const focus = useRowFocus(body, rows);
  useRowKeys({ container: body, rows, columns, rowHeight, focus, selection, scrollToIndex });

  const start = useEffectEvent(() => {
    const index = indexOfRow(rows, startId);
    if (index < 0) return;
    focus.choose(rows.idAt(index));
    scrollToIndex(index, 'nearest');
    focus.settle();
  });
  useEffect(() => start(), [startId]);

  const { selected } = selection;
  const selectedBefore = useRef(selected);
  const showLast = useEffectEvent(() => {
    const isNew = (id: string) => selected.has(id) && !selectedBefore.current.has(id);
    const isLastNew = selected.size > 0 && selected.size < rows.count && isNew(rows.idAt(rows.count - 1));
    selectedBefore.current = selected;
    // The selection bar has just come up over the last row.
    if (!isLastNew || marquee.isActive()) return;
    return nextFrame(() => body.current?.scrollTo({ top: body.current.scrollHeight }));
  });
  // Another order of the rows moves nothing.
  useEffect(() => showLast(), [selected]);

  return {
    listProps: {
      bodyRef: body,
      spacers: { topSpacer, bottomSpacer },
      bodyEvents: {
        ...events,
        onFocus: focus.events.onFocus,
        onMouseDown(event: MouseEvent) {
          focus.events.onMouseDown(event);
          marquee.onMouseDown(event);
        },
        onContextMenu(event: MouseEvent) {
          const id = rowIdOf(event.target);
          if (!onMenu || id === undefined || isControl(event.target)) return;
          event.preventDefault();
          event.stopPropagation();
          selection.include(id);
          onMenu({ x: event.clientX, y: event.clientY });
        },
      },
    },
    start: startIndex,
    end: endIndex,
    scrollToRow: scrollToIndex,
    /** Where the keys go on, unless the user has gone elsewhere. */
    chooseRow(id: string): void {
      if (document.activeElement === document.body) focus.choose(id);
    },
  };
}
