import { useRef } from 'react';

/**
 * Whether something gets the focus back when a dialog or menu closes. When nothing had it, the library would give it
 * to a control that was used long ago, and keys would go there.
 */
export function useReturnFocus(open: boolean): boolean {
  const last = useRef({ open: false, returns: true });
  if (open !== last.current.open) {
    const returns = open ? document.activeElement !== document.body : last.current.returns;
    last.current = { open, returns };
  }
  return last.current.returns;
}
