const keys = ['ArrowLeft', 'ArrowRight'];
const sideButtons = [3, 4];
/** Dialogs and menus have uses of their own for these keys, even if the page behind them stays usable. */
const panels = '[role$="dialog"], [role="menu"]';

/**
 * Alt with an arrow key and the buttons at the mouse's side go back and forward in the history of this document's own
 * frame. The browser itself would go through that of the whole window, with all its tabs.
 */
export function walkHistory(): void {
  window.addEventListener('keydown', ({ key, altKey, ctrlKey, shiftKey, metaKey, target }) => {
    const isInPanel = target instanceof Element && target.closest(panels);
    if (altKey && !ctrlKey && !shiftKey && !metaKey && !isInPanel) move(keys.indexOf(key));
  });
  window.addEventListener('mouseup', event => {
    const place = sideButtons.indexOf(event.button);
    if (place >= 0) event.preventDefault();
    move(place);
  });
}

function move(place: number): void {
  const { navigation } = window;
  // A dialog is about the page that it covers, until it only fades away.
  if (document.querySelector('[aria-modal="true"]:not([data-closed])')) return;
  if (place === 0 && navigation.canGoBack) navigation.back();
  if (place === 1 && navigation.canGoForward) navigation.forward();
}
