import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { followJumps } from '../followJumps';
import {
  type ListLine,
  layOutLines,
  lineOfRow,
  linesBetween,
  partBetween,
  placeOfRow,
  rowBelow,
  rowsBetween,
  rowsUnder,
} from './sectionLines';
import { shiftAfterChange } from './shiftAfterChange';
import { type RowInput, useRowInput } from './useRowInput';

/** So many pixels above and below the view are drawn too. */
const overscan = 448;
/** Scrolling by less than this draws nothing new. */
const step = 56;
const usualHeight = 56;

/** Cards that stand side by side, in pixels. The gap is also below them. */
export interface CardSize {
  width: number;
  gap: number;
}

interface SectionListOptions extends RowInput {
  /** Keep the list while nothing changes in it. */
  lines: readonly ListLine[];
  /** Without it each row is as wide as the list. */
  card?: CardSize;
}

/**
 * A list of rows or cards of different heights, with headings between them. Spread `listProps` over what scrolls, and
 * draw the lines from `start` to `end`; of those with many rows `rowsOf` tells which. When the list changes, what is on
 * the screen stays there.
 */
export function useSectionList({ lines, card, ...input }: SectionListOptions) {
  const { rows } = input;
  const body = useRef<HTMLDivElement>(null);
  const [view, setView] = useState({ top: 0, height: innerHeight, width: innerWidth });
  const columns = card ? Math.max(Math.floor((view.width + card.gap) / (card.width + card.gap)), 1) : 1;
  const layout = useMemo(() => layOutLines(lines, rows, columns), [lines, rows, columns]);

  const lastTop = useRef(0);
  const look = useCallback(() => {
    const { scrollTop, clientHeight: height, clientWidth } = body.current!;
    // A hidden page has no height, and forgets nothing.
    if (!height) return;
    lastTop.current = scrollTop;
    const { paddingLeft, paddingRight } = getComputedStyle(body.current!);
    const width = clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    const top = Math.floor(scrollTop / step) * step;
    setView(old =>
      old.top === top && old.height === height && old.width === width ? old : { top, height, width },
    );
  }, []);
  useLayoutEffect(() => {
    const element = body.current!;
    // What is on the screen is kept there below. The browser would do the same a second time.
    element.style.overflowAnchor = 'none';
    const sizes = new ResizeObserver(look);
    sizes.observe(element);
    element.addEventListener('scroll', look, { passive: true });
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', look);
    };
  }, [look]);

  // Cards that become rows are drawn anew as a list that has just come.
  const shape = card?.width ?? 0;
  const [landed, setLanded] = useState<number>();
  useLayoutEffect(
    () => followJumps(body.current!, isJumping => setLanded(isJumping ? undefined : shape)),
    [shape],
  );

  const shown = useRef(layout);
  useLayoutEffect(() => {
    const { scrollTop, scrollHeight, clientHeight } = body.current!;
    // A list that has become shorter may have ended above its place, and then stands at its end.
    const isAtEnd = scrollTop + clientHeight >= scrollHeight - 1;
    const top = isAtEnd ? Math.max(scrollTop, lastTop.current) : scrollTop;
    const shift = shiftAfterChange(shown.current, layout, { scrollTop: top, clientHeight });
    shown.current = layout;
    if (top + shift !== scrollTop) body.current!.scrollTop = top + shift;
    look();
  }, [layout, look]);

  const beside = landed === shape ? overscan : 0;
  const { topSpacer, bottomSpacer, ...drawn } = partBetween(
    layout,
    view.top - beside,
    view.top + view.height + step + beside,
  );

  const scrollToIndex = (index: number) => {
    const element = body.current!;
    const { tops } = layout;
    const line = lineOfRow(layout, index);
    const place = placeOfRow(layout, index);
    // With the heading above it.
    const isFirst = place.top === tops[line] && lines[line - 1]?.rowCount === 0;
    const covered = Number.parseFloat(getComputedStyle(element).scrollPaddingBottom) || 0;
    const top = isFirst ? tops[line - 1]! : place.top;
    const bottom = place.bottom + covered;
    element.scrollTop = Math.max(bottom - element.clientHeight, Math.min(top, element.scrollTop));
    // Not only with the next frame: another key may come before it, and needs the row.
    look();
  };
  const { bodyEvents } = useRowInput({
    ...input,
    body,
    columns,
    rowHeight: card ? card.width + card.gap : usualHeight,
    scrollToIndex,
    go(index, step) {
      const by = step / columns;
      return Number.isInteger(by) ? rowBelow(layout, index, by) : index + step;
    },
    placesUnder(band) {
      const first = body.current!.querySelector<HTMLElement>('[data-row-id]');
      if (!first) return [];
      const { offsetLeft: left, offsetWidth: width } = first;
      return rowsUnder(layout, band, { left, width, gap: card?.gap ?? 0 });
    },
  });

  return {
    listProps: {
      bodyRef: body,
      bodyEvents,
      spacers: { topSpacer, bottomSpacer },
    },
    ...drawn,
    columns,
    /** The last line that is on the screen. */
    lastInView: linesBetween(layout, view.top, view.top + view.height).end - 1,
    lastRowInView: rowsBetween(layout, view.top, view.top + view.height).end - 1,
    /** The rows on the screen and up to so many pixels beside it. */
    rowsAround: (distance: number) =>
      rowsBetween(layout, view.top - distance, view.top + view.height + distance),
    scrollToTop: (behavior: ScrollBehavior) => body.current?.scrollTo({ top: 0, behavior }),
  };
}
