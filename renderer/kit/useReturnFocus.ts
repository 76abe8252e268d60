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
    const { focused } = last.current;
    const isThere = focused instanceof HTMLElement && focused.isConnected && focused !== document.body;
    return isThere && focused;
  };
}
