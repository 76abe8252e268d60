import { type RefObject, useEffect, useRef } from 'react';

/**
 * What had the focus gets it back as soon as a dialog, menu or panel closes, so that no key is lost while that fades
 * away. The library that draws these must not do it, too: it comes later, when the next dialog may have the focus, and
 * chooses a control that was used long ago when the right one is gone.
 */
export function useReturnFocus(open: boolean, popup: RefObject<HTMLElement | null>): void {
  const wasOpen = useRef(false);
  const before = useRef<Element>(null);
  if (open && !wasOpen.current) before.current = document.activeElement;
  wasOpen.current = open;

  const findTarget = () => {
    const now = document.activeElement;
    // Something else may have opened meanwhile.
    const isFree = now === document.body || popup.current?.contains(now) || now?.closest('[data-closed]');
    const target = before.current;
    const isThere = target instanceof HTMLElement && target.isConnected && target !== document.body;
    return isFree && isThere ? target : false;
  };
  useEffect(() => {
    if (!open) return;
    // A menu that led here has given the focus back by now.
    if (!popup.current?.contains(document.activeElement)) before.current = document.activeElement;
    return () => {
      const target = findTarget();
      if (target) target.focus({ preventScroll: true });
    };
  }, [open]);
}
