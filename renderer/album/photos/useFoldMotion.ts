import { type RefObject, useLayoutEffect, useMemo, useRef } from 'react';
import type { GroupCollapse } from './useGroupCollapse';

/** In milliseconds. */
const duration = 240;

/**
 * Folds a date's photos away, or opens them, in a visible movement: what stays slides to its new place. `grid` holds
 * them all, dates and photos.
 */
export function useFoldMotion(grid: RefObject<HTMLElement | null>, groupCollapse: GroupCollapse) {
  const before = useRef<Map<Element, number>>(undefined);
  useLayoutEffect(() => {
    const places = before.current;
    before.current = undefined;
    if (!places || matchMedia('(prefers-reduced-motion: reduce)').matches) return;
    for (const child of grid.current?.children ?? []) {
      const place = places.get(child);
      const way = place === undefined ? 0 : place - child.getBoundingClientRect().top;
      if (place === undefined) child.animate({ opacity: [0, 1] }, duration);
      else if (way) child.animate({ translate: [`0 ${way}px`, '0'] }, { duration, easing: 'ease-out' });
    }
  }, [grid, groupCollapse]);

  return useMemo(
    () => (label: string) => {
      const children = Array.from(grid.current?.children ?? []);
      before.current = new Map(children.map(child => [child, child.getBoundingClientRect().top]));
      groupCollapse.toggleGroup(label);
    },
    [grid, groupCollapse],
  );
}
