import { type RefObject, useLayoutEffect, useState } from 'react';

interface GridMetrics {
  columns: number;
  /** From the top of one row of cards to the top of the next, in pixels. */
  rowPitch: number;
}

interface GridMetricsOptions {
  /** Whether the grid is shown, and has cards. */
  active: boolean;
  /** Another listing. */
  resetKey?: unknown;
}

/** Until the cards are there. */
const assumed: GridMetrics = { columns: 1, rowPitch: 164 };

/** How the browser has laid out the cards inside the container. */
export function useGridMetrics(
  container: RefObject<HTMLElement | null>,
  { active, resetKey }: GridMetricsOptions,
): GridMetrics & { isMeasured: boolean } {
  const [metrics, setMetrics] = useState(assumed);

  useLayoutEffect(() => {
    const element = container.current;
    if (!active || !element) return;
    const measure = () => {
      const next = measureGrid(element);
      if (next) setMetrics(old => (old !== assumed && isSame(old, next) ? old : next));
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [container, active, resetKey]);

  return { ...metrics, isMeasured: metrics !== assumed };
}

/** Fractions of a pixel come and go with the window's size. */
const isSame = (a: GridMetrics, b: GridMetrics) =>
  a.columns === b.columns && Math.abs(a.rowPitch - b.rowPitch) <= 0.5;

function measureGrid(container: HTMLElement): GridMetrics | undefined {
  const card = container.querySelector<HTMLElement>('[data-row-id]');
  if (!card?.parentElement || !card.offsetHeight) return undefined;
  const { gridTemplateColumns, rowGap } = getComputedStyle(card.parentElement);
  return {
    columns: gridTemplateColumns.split(' ').length,
    rowPitch: card.getBoundingClientRect().height + (Number.parseFloat(rowGap) || 0),
  };
}
