/**
 * As in other programs of the desktop, a press of the pointer on a button or a lone tick box leaves the focus where it
 * is, such as in a list, and the keys go on there. Only the keyboard moves the focus to buttons. Answers its stop.
 */
export function keepFocusOnPress(): () => void {
  const press = (event: MouseEvent) => {
    const control = event.target instanceof Element && event.target.closest('button, [type="checkbox"]');
    if (control && !control.closest('label')) event.preventDefault();
  };
  document.addEventListener('mousedown', press);
  return () => document.removeEventListener('mousedown', press);
}
