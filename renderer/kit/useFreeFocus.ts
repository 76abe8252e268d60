import { type RefObject, useEffect } from 'react';
import { isPageCovered } from '../foundation/page/blockingOverlay';

/**
 * What stands where a page or list was takes its focus, so that screen readers say it and Tab goes on from there. A
 * focus that somebody else has stays.
 */
export function useFreeFocus(element: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const target = element.current;
    const focused = document.activeElement;
    if (!target || !focused || !document.hasFocus()) return;
    // The page that was left may only be hidden.
    const isFree = focused.contains(target) || !focused.checkVisibility();
    const isCovered = isPageCovered() && !target.closest('[role$="dialog"]');
    if (isFree && !isCovered) target.focus({ preventScroll: true });
  }, [element]);
}
