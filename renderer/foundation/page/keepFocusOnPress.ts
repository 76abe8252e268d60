const controls = 'button, [type="checkbox"]';
/** Held while the pointer is used. */
const modifiers = ['Control', 'Shift', 'Alt', 'Meta'];

/**
 * As in other programs of the desktop, a press of the pointer on a button or a lone tick box leaves the focus where it
 * is, such as in a list or field, and the keys go on there. Only keys lead to buttons, and a press takes the focus from
 * them. Rings show where it is, but only to whoever uses keys.
 */
export function keepFocusOnPress(): () => void {
  const stop = new AbortController();
  const options = { capture: true, signal: stop.signal };
  const root = document.documentElement;
  // Nobody has used keys on the new page yet.
  root.toggleAttribute('data-pointer', true);
  const press = (event: MouseEvent) => {
    root.toggleAttribute('data-pointer', true);
    const control = event.target instanceof Element && event.target.closest(controls);
    if (!control || control.closest('label')) return;
    event.preventDefault();
    const focused = document.activeElement;
    if (!(focused instanceof HTMLElement) || !focused.matches(controls)) return;
    // From nowhere, Tab would lead behind an open dialog.
    const dialog = focused.closest<HTMLElement>('[role$="dialog"]');
    if (dialog) dialog.focus();
    else focused.blur();
  };
  document.addEventListener('mousedown', press, options);
  const useKeys = ({ key }: KeyboardEvent) => {
    // Whoever hears the key can still tell whether there was a ring when it was pressed.
    if (!modifiers.includes(key)) setTimeout(() => root.removeAttribute('data-pointer'));
  };
  document.addEventListener('keydown', useKeys, options);
  return () => stop.abort();
}

/** Whether people see where the focus is. */
export const isFocusShown = (): boolean => !document.documentElement.hasAttribute('data-pointer');
