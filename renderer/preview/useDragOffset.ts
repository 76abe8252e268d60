import { type MouseEvent, useEffect, useEffectEvent, useRef, useState } from 'react';

interface Point {
  x: number;
  y: number;
}

/** Moves something with the pointer, also beyond the element on which the button went down. */
export function useDragOffset(offset: Point, onOffsetChange: (offset: Point) => void) {
  /** Where the pointer would be if nothing had been moved yet. */
  const [origin, setOrigin] = useState<Point>();
  const hasMoved = useRef(false);
  const move = useEffectEvent((pointer: Point) => {
    if (!origin) return;
    const next = { x: pointer.x - origin.x, y: pointer.y - origin.y };
    if (next.x === offset.x && next.y === offset.y) return;
    hasMoved.current = true;
    onOffsetChange(next);
  });
  const isDragging = origin !== undefined;
  useEffect(() => {
    if (!isDragging) return;
    const follow = ({ clientX: x, clientY: y }: globalThis.MouseEvent) => move({ x, y });
    const end = () => setOrigin(undefined);
    addEventListener('mousemove', follow);
    addEventListener('mouseup', end);
    addEventListener('blur', end);
    return () => {
      removeEventListener('mousemove', follow);
      removeEventListener('mouseup', end);
      removeEventListener('blur', end);
    };
  }, [isDragging]);
  return {
    isDragging,
    /** Since the button went down last. */
    hasMoved: () => hasMoved.current,
    start(event: MouseEvent): void {
      if (event.button !== 0) return;
      event.preventDefault();
      hasMoved.current = false;
      setOrigin({ x: event.clientX - offset.x, y: event.clientY - offset.y });
    },
  };
}
