import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { type ListLine, layOutLines, lineOfRow, linesBetween, shiftAfterChange } from './sectionLines';
import { type RowInput, useRowInput } from './useRowInput';

/** So many pixels above and below the view are drawn too. */
const overscan = 448;
/** Scrolling by less than this draws nothing new. */
const step = 56;
const usualHeight = 56;

interface SectionListOptions extends RowInput {
  /** Keep the list while nothing changes in it. */
  lines: readonly ListLine[];
}

/**
 * A list of rows of different heights, with headings between them. Spread `listProps` over what scrolls, and draw the
 * lines from `start` to `end`. When the list changes, what is on the screen stays there.
 */
export function useSectionList({ lines, ...input }: SectionListOptions) {
  const body = useRef<HTMLDivElement>(null);
  const layout = useMemo(() => layOutLines(lines), [lines]);
  const [view, setView] = useState({ top: 0, height: innerHeight });

  const look = useCallback(() => {
    const { scrollTop, clientHeight: height } = body.current!;
    // A hidden page has no height, and forgets nothing.
    if (!height) return;
    const top = Math.floor(scrollTop / step) * step;
    setView(old => (old.top === top && old.height === height ? old : { top, height }));
  }, []);
  useLayoutEffect(() => {
    const element = body.current!;
    const sizes = new ResizeObserver(look);
    sizes.observe(element);
    element.addEventListener('scroll', look, { passive: true });
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', look);
    };
  }, [look]);

  const shown = useRef(layout);
  useLayoutEffect(() => {
    const shift = shiftAfterChange(shown.current, layout, body.current!.scrollTop);
    shown.current = layout;
    if (shift) body.current!.scrollTop += shift;
    look();
  }, [layout, look]);

  const { tops } = layout;
  const end = tops.at(-1)!;
  const drawn = linesBetween(layout, view.top - overscan, view.top + view.height + step + overscan);
  const scrollToIndex = (index: number) => {
    const element = body.current!;
    const line = lineOfRow(layout, index);
    // With the heading above it.
    const isFirst = line > 0 && lines[line - 1]!.rowCount === 0;
    const covered = Number.parseFloat(getComputedStyle(element).scrollPaddingBottom) || 0;
    const top = tops[isFirst ? line - 1 : line]!;
    const bottom = tops[line + 1]! + covered;
    element.scrollTop = Math.max(bottom - element.clientHeight, Math.min(top, element.scrollTop));
    // Not only with the next frame: another key may come before it, and needs the row.
    look();
  };
  const { bodyEvents } = useRowInput({
    ...input,
    body,
    columns: 1,
    rowHeight: usualHeight,
    scrollToIndex,
    placesUnder({ top, bottom }) {
      const { start, end } = linesBetween(layout, top, bottom - 1);
      const [from, to] = [layout.rowsAbove[start]!, layout.rowsAbove[end]!];
      return Array.from({ length: to - from }, (_, offset) => from + offset);
    },
  });

  return {
    listProps: {
      bodyRef: body,
      bodyEvents,
      spacers: { topSpacer: tops[drawn.start]!, bottomSpacer: end - tops[drawn.end]! },
    },
    ...drawn,
    /** The last line that is on the screen. */
    lastInView: linesBetween(layout, view.top, view.top + view.height).end - 1,
    scrollToTop: (behavior: ScrollBehavior) => body.current?.scrollTo({ top: 0, behavior }),
  };
}
