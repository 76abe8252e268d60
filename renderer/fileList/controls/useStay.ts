import { useEffect, useState } from 'react';

/** In milliseconds. */
const timeToStay = 100;

/** When something on the page has scrolled last. */
let lastScroll = -Infinity;
globalThis.document?.addEventListener(
  'scroll',
  () => {
    lastScroll = performance.now();
  },
  { capture: true, passive: true },
);

/**
 * Whether what is drawn may ask for its picture: not while it only flies by. A request can't be taken back, and those
 * of a whole scroll would come before the pictures where it ends.
 */
export function useStay(): boolean {
  const [stays, setStays] = useState(() => performance.now() - lastScroll > timeToStay);
  useEffect(() => {
    if (stays) return;
    const timer = setTimeout(setStays, timeToStay, true);
    return () => clearTimeout(timer);
  }, [stays]);
  return stays;
}
