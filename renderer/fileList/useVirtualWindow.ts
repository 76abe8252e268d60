import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { followJumps } from './followJumps';
import { computeVirtualWindow } from './virtualWindow';

/** So many pixels above and below the view are drawn too: a few rows of cards, or more of a list. */
const overscan = 448;
/** Longer lists than this take more than a frame to draw whole. */
const threshold = 40;

interface VirtualWindowOptions {
  count: number;
  columns: number;
  /** From the top of one row to the top of the next, in pixels. */
  rowHeight: number;
  /** Another listing or another view, which begins at its top. */
  resetKey?: unknown;
}

type Alignment = 'start' | 'center' | 'end' | 'nearest';

/** The part of a long list that has to be drawn, while its container scrolls and changes its size. */
export function useVirtualWindow(
  container: RefObject<HTMLElement | null>,
  { count, columns, rowHeight, resetKey }: VirtualWindowOptions,
) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const [scrolledRows, setScrolledRows] = useState(0);
  // Before it is measured, it is no higher than the browser's window.
  const [viewportHeight, setViewportHeight] = useState(() => innerHeight);
  const [isJumping, setJumping] = useState(false);
  // The container may come and go with its list.
  useLayoutEffect(() => setElement(container.current));

  useLayoutEffect(() => {
    if (!element || rowHeight <= 0) return;
    // Scrolling by a few pixels changes nothing as long as the same rows are in view.
    const measure = () => {
      const { scrollTop, clientHeight } = element;
      setScrolledRows(Math.floor(scrollTop / rowHeight));
      setViewportHeight(clientHeight);
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    element.addEventListener('scroll', measure, { passive: true });
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, [element, rowHeight]);
  useLayoutEffect(() => (element ? followJumps(element, setJumping) : undefined), [element]);

  const shownKey = useRef(resetKey);
  useLayoutEffect(() => {
    if (shownKey.current === resetKey) return;
    shownKey.current = resetKey;
    element?.scrollTo({ top: 0 });
    setScrolledRows(0);
  }, [element, resetKey]);

  const scrollToIndex = useCallback(
    (index: number, align: Alignment = 'start') => {
      const element = container.current;
      if (!element || columns <= 0) return;
      const top = Math.floor(index / columns) * rowHeight;
      element.scrollTo({ top: placeOf(top, rowHeight, element, align) });
      // Not only with the next frame: another key may come before it, and needs the row.
      element.dispatchEvent(new Event('scroll'));
    },
    [container, columns, rowHeight],
  );

  const scrollTop = scrolledRows * rowHeight;
  const overscanRows = isJumping ? 1 : Math.ceil(overscan / rowHeight);
  return {
    ...computeVirtualWindow({
      scrollTop,
      viewportHeight,
      count,
      columns,
      rowHeight,
      threshold,
      overscanRows,
    }),
    scrollToIndex,
  };
}

/** Where the container has to stand so that the row shows as asked. */
function placeOf(top: number, height: number, container: HTMLElement, align: Alignment): number {
  const { scrollTop, clientHeight } = container;
  // Something may float over the container's lower end.
  const covered = Number.parseFloat(getComputedStyle(container).scrollPaddingBottom) || 0;
  const end = top + height + covered - clientHeight;
  if (align === 'start') return top;
  if (align === 'end') return end;
  if (align === 'center') return (top + end) / 2;
  return Math.max(end, Math.min(top, scrollTop));
}
