import { useRef } from 'react';

/**
 * What gets the focus back when a dialog, menu or panel closes: what had it before, or nothing when that is gone. Left
 * to itself, the library would then choose a control that was used long ago, and keys would go there.
 */
export function useReturnFocus(open: boolean): () => HTMLElement | false {
  const last = useRef<{ open: boolean; focused: Element | null }>({ open: false, focused: null });
  if (open !== last.current.open) {
    last.current = { open, focused: open ? document.activeElement : last.current.focused };
  }
  return () => {
    const { focused: before } = last.current;
    const now = document.activeElement;
    // Something else may have opened meanwhile.
    const isFree = now === document.body || now?.closest('[data-closed]');
    const isThere = before instanceof HTMLElement && before.isConnected && before !== document.body;
    return isFree && isThere ? before : false;
  };
}
