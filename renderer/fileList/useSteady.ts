import { useCallback, useRef } from 'react';

/** A function that stays the same between drawings, and does what the newest one does. */
export function useSteady<Args extends unknown[]>(act: (...args: Args) => void): (...args: Args) => void {
  const newest = useRef(act);
  newest.current = act;
  return useCallback((...args) => newest.current(...args), []);
}
