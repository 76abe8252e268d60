/**
 * As in other programs of the desktop, a press of the pointer on a button or a lone tick box leaves the focus where it
 * is, such as in a list, and the keys go on there. Rings show where that is, but only to whoever uses keys.
 */
export function keepFocusOnPress(): () => void {
  const stop = new AbortController();
  const options = { capture: true, signal: stop.signal };
  const root = document.documentElement;
  const press = (event: MouseEvent) => {
    root.toggleAttribute('data-pointer', true);
    const control = event.target instanceof Element && event.target.closest('button, [type="checkbox"]');
    if (control && !control.closest('label')) event.preventDefault();
  };
  document.addEventListener('mousedown', press, options);
  document.addEventListener('keydown', () => root.removeAttribute('data-pointer'), options);
  return () => stop.abort();
}
