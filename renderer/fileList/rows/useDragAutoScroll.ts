import { type RefObject, useEffect } from 'react';
import { edgeScrollStep } from './edgeScroll';

/** Scrolls the list while items are dragged near its edges. */
export function useDragAutoScroll(container: RefObject<HTMLElement | null>, enabled: boolean): void {
  useEffect(() => {
    const list = container.current;
    if (!enabled || !list) return;
    const stop = new AbortController();
    const { signal } = stop;
    let frame = 0;
    let y = 0;

    const scroll = () => {
      const step = edgeScrollStep(y, list.getBoundingClientRect());
      list.scrollTop += step;
      frame = step && requestAnimationFrame(scroll);
    };
    const rest = () => {
      cancelAnimationFrame(frame);
      frame = 0;
    };
    const follow = (event: DragEvent) => {
      y = event.clientY;
      frame ||= requestAnimationFrame(scroll);
    };
    const leave = ({ relatedTarget }: DragEvent) => {
      if (!(relatedTarget instanceof Node && list.contains(relatedTarget))) rest();
    };
    list.addEventListener('dragover', follow, { signal });
    list.addEventListener('dragleave', leave, { signal });
    list.addEventListener('drop', rest, { signal });
    return () => {
      stop.abort();
      rest();
    };
  }, [container, enabled]);
}
