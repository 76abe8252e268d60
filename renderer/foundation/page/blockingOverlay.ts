import { useEffect, useEffectEvent, useLayoutEffect } from 'react';

type Listener = (isBlocked: boolean) => void;

/** Counts the open dialogs and other layers that cover the whole page. */
class BlockingOverlays {
  private open = 0;
  private listener?: Listener;
  private readonly menus = new Set<() => void>();

  /** The one who hears when the first opens and the last closes; replaces any earlier one. */
  listen(listener: Listener | undefined): void {
    this.listener = listener;
  }

  get isAnyOpen(): boolean {
    return this.open > 0;
  }

  get isMenuOpen(): boolean {
    return this.menus.size > 0;
  }

  /** Answers what closes it. */
  add(): () => void {
    for (const close of this.menus) close();
    this.open += 1;
    if (this.open === 1) this.listener?.(true);
    return () => {
      this.open -= 1;
      if (this.open === 0) this.listener?.(false);
    };
  }

  /** Hears of each that opens from now on. Answers what ends that. */
  addMenu(close: () => void): () => void {
    this.menus.add(close);
    return () => this.menus.delete(close);
  }
}

const overlays = new BlockingOverlays();

export const setBlockingOverlayListener = (listener?: Listener) => overlays.listen(listener);

/** Whether keys that are meant for the page must not reach it. */
export const isPageCovered = () => overlays.isAnyOpen;

/** The next keys are for the menu, wherever the focus is. */
export const isMenuOpen = () => overlays.isMenuOpen;

/** While the flag is true, the component covers the page, and the tab strip above it hides. */
export function useBlockingOverlay(isOpen: boolean): void {
  // With the change itself: who has seen the dialog go can drop files and press keys at once.
  useLayoutEffect(() => (isOpen ? overlays.add() : undefined), [isOpen]);
}

/** A menu that is open ends when something comes to cover it. One inside a dialog only ends with the next. */
export function useCoveredMenu(isOpen: boolean, close: () => void): void {
  const end = useEffectEvent(close);
  useEffect(() => (isOpen ? overlays.addMenu(() => end()) : undefined), [isOpen]);
}
