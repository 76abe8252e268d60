interface Click {
  currentTarget: Element;
  detail: number;
}

/**
 * For each click in a menu or panel. Many people double-click everything: when the first click has closed it, the second
 * one would hit what lies behind, and take the focus from where the first has led.
 */
export function dropSecondClick({ currentTarget: menu, detail }: Click): void {
  if (detail !== 1) return;
  const stop = new AbortController();
  const hear = (event: MouseEvent) => {
    if (event.detail > 1 && (!menu.checkVisibility() || menu.matches('[data-closed]'))) {
      event.preventDefault();
      event.stopPropagation();
    } else if (event.type === 'mousedown') stop.abort();
  };
  for (const type of ['mousedown', 'click', 'dblclick'] as const)
    window.addEventListener(type, hear, { capture: true, signal: stop.signal });
}
