import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { useIsActivePage } from '../../foundation/page/activePage';
import { RowFocus } from './RowFocus';
import type { RowIds } from './useRowSelection';

/** Keeps the focus in a list while its rows come and go. The container needs the answer's `events`. */
export function useRowFocus(container: RefObject<HTMLElement | null>, rows: RowIds): RowFocus {
  const isActive = useIsActivePage();
  const [focus] = useState(() => new RowFocus(container));
  // Before anybody else looks for a place for a focus that was lost with a row.
  useLayoutEffect(() => {
    if (isActive) focus.follow(rows);
  });
  useEffect(() => {
    if (!isActive) return;
    // What had the focus may just be on its way to something else.
    const hear = ({ relatedTarget }: FocusEvent) => relatedTarget ?? setTimeout(focus.settle);
    document.addEventListener('focusout', hear);
    window.addEventListener('focus', focus.settle);
    return () => {
      document.removeEventListener('focusout', hear);
      window.removeEventListener('focus', focus.settle);
    };
  }, [focus, isActive]);
  return focus;
}
