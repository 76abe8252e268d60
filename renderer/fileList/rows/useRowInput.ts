import {
  type KeyboardEvent,
  type MouseEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useRef,
} from 'react';
import { flushSync } from 'react-dom';
import { isFocusShown } from '../../foundation/page/keepFocusOnPress';
import { nextFrame } from '../../kit';
import { isControl, rowIdOf, useRowEvents } from '../controls/rowEvents';
import { isForSelected } from './fileShortcuts';
import type { Box } from './marqueeGeometry';
import { useMarqueeSelection } from './useMarqueeSelection';
import { useRowFocus } from './useRowFocus';
import { type RowKeysOptions, useRowKeys } from './useRowKeys';
import type { RowIds, RowSelection } from './useRowSelection';
import { useWantedRow } from './wantedRow';

export interface RowInput {
  rows: RowIds;
  /** Without it nothing can be selected. */
  selection?: RowSelection;
  /** It gets selected as well. */
  onClick?: (id: string) => void;
  onOpen: (id: string) => void;
  /** Enter on the current row opens it, unless it does this. */
  onEnter?: (id: string) => void;
  /** The selection fits when it is called. */
  onMenu?: (position: { x: number; y: number }, id: string) => void;
}

interface RowInputOptions extends RowInput, Pick<RowKeysOptions, 'columns' | 'go' | 'scrollToIndex'> {
  /** What scrolls, and holds the rows. */
  body: RefObject<HTMLDivElement | null>;
  /** A usual one, in pixels. */
  rowHeight: number;
  /** The places of the rows that a band covers, drawn or not. */
  placesUnder: (band: Box) => number[];
}

const none: ReadonlySet<string> = new Set();

/** Makes the rows of a list usable by pointer and keys, wherever they lie. `bodyEvents` are for what scrolls. */
export function useRowInput(options: RowInputOptions) {
  const { body, rows, selection, columns, rowHeight, go, scrollToIndex } = options;
  const { onClick, onOpen, onEnter, onMenu } = options;
  const selected = selection?.selected ?? none;
  const events = useRowEvents({
    onClick(id, keys) {
      onClick?.(id);
      selection?.click(id, keys);
    },
    onOpen,
    // A key can't open several at once.
    onEnter: onEnter ?? (id => selected.size <= 1 && onOpen(id)),
    onBlankClick: selection?.clear,
  });
  const marquee = useMarqueeSelection({
    container: body,
    enabled: selection !== undefined,
    selected,
    idsUnder: band => new Set(options.placesUnder(band).map(rows.idAt)),
    onSelect: ids => selection?.set(ids),
    // There the row itself is dragged.
    isCardTarget: target => target.closest('[draggable="true"]') !== null,
    layoutKey: rows,
  });
  const focus = useRowFocus(body, rows);
  useRowKeys({ container: body, rows, columns, rowHeight, go, focus, selection, scrollToIndex });
  useWantedRow(body, rows, index => {
    scrollToIndex(index, 'nearest');
    focus.take(rows.idAt(index));
  });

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
    focus,
    bodyEvents: {
      ...events,
      onKeyDown(event: KeyboardEvent) {
        const { target } = event;
        const id = isControl(target) ? undefined : rowIdOf(target);
        // The page is to find it selected when it hears the key.
        if (id !== undefined && !selected.size && isForSelected(event) && isFocusShown())
          flushSync(() => selection?.include(id));
        events.onKeyDown(event);
      },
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
        selection?.include(id);
        onMenu({ x: event.clientX, y: event.clientY }, id);
      },
    },
  };
}
