import { useEffect, useEffectEvent } from 'react';
import { useIsActivePage } from './activePage';
import { isMenuOpen, isPageCovered } from './blockingOverlay';

/** Menus and panels lie over a part of the page, and have keys of their own. */
const panels = '[role$="dialog"], [role="menu"], [role="listbox"]';

/** Hears the keys of the page on screen, wherever its focus is. They rest while a menu or dialog is open. */
export function usePageKeys(onPress: (event: KeyboardEvent) => void, enabled = true): void {
  const acts = useIsActivePage() && enabled;
  const press = useEffectEvent((event: KeyboardEvent) => {
    const isInPanel = event.target instanceof Element && event.target.closest(panels);
    if (!isInPanel && !isMenuOpen() && !isPageCovered()) onPress(event);
  });
  useEffect(() => {
    if (!acts) return;
    const listen = (event: KeyboardEvent) => press(event);
    document.addEventListener('keydown', listen);
    return () => document.removeEventListener('keydown', listen);
  }, [acts]);
}
