import { type RefObject, useEffect } from 'react';
import { useIsActivePage } from '../foundation/page/activePage';
import { isPageCovered } from '../foundation/page/blockingOverlay';

/**
 * What stands where a page or list was takes its focus, so that screen readers say it and Tab goes on from there. A
 * focus that somebody else has stays.
 */
export function useFreeFocus(element: RefObject<HTMLElement | null>): void {
  // While a list is asked for anew, what stood in its place can't have the focus.
  const isActive = useIsActivePage();
  useEffect(() => {
    if (!isActive) return;
    const target = element.current;
    const focused = document.activeElement;
    if (!target || !focused || !document.hasFocus()) return;
    // The page that was left may only be hidden, and the dialog that led here still fade away.
    const isFree = focused.contains(target) || !focused.checkVisibility() || focused.closest('[data-closed]');
    const isCovered = isPageCovered() && !target.closest('[role$="dialog"]');
    if (isFree && !isCovered) target.focus({ preventScroll: true });
  }, [element, isActive]);
}
