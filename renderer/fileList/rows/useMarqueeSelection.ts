import { type MouseEvent, type RefObject, useEffect, useMemo, useRef } from 'react';
import { isControl } from '../controls/rowEvents';
import { Marquee } from './Marquee';
import type { Box } from './marqueeGeometry';

interface MarqueeOptions {
  /** What scrolls, and holds the rows or cards. It has to be positioned. */
  container: RefObject<HTMLElement | null>;
  selected: ReadonlySet<string>;
  /** The rows that the list has there, drawn or not. The box is counted from the top of the list's content. */
  idsUnder: (band: Box) => ReadonlySet<string>;
  onSelect: (ids: ReadonlySet<string>) => void;
  /** A press there does something else, such as dragging the row. */
  isCardTarget?: (target: Element) => boolean;
  enabled?: boolean;
  /** Changes when the rows take other places. */
  layoutKey?: unknown;
}

/** Selects what a band drawn with the pointer covers; with Ctrl or Cmd in addition to what was selected. */
export function useMarqueeSelection(options: MarqueeOptions) {
  const newest = useRef(options);
  newest.current = options;
  const marquee = useRef<Marquee>(undefined);

  useEffect(() => () => marquee.current?.stop(), []);

  const { layoutKey } = options;
  useEffect(() => marquee.current?.lookAgain(), [layoutKey]);

  return useMemo(
    () => ({
      /** For the container. */
      onMouseDown({ button, target, ctrlKey, metaKey, nativeEvent }: MouseEvent) {
        const { container, selected, isCardTarget, enabled = true } = newest.current;
        if (!enabled || !container.current || button !== 0 || isControl(target)) return;
        if (isCardTarget?.(target as Element)) return;
        const before = ctrlKey || metaKey ? selected : new Set<string>();
        marquee.current?.stop();
        marquee.current = new Marquee(container.current, nativeEvent, {
          idsUnder: band => newest.current.idsUnder(band),
          onChange: ids => newest.current.onSelect(new Set([...before, ...ids])),
        });
      },
      isActive: () => marquee.current?.isDrawn ?? false,
    }),
    [],
  );
}
