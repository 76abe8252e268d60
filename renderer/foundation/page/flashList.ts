/**
 * Lets a list, or the frame's main area, blink once, so that a refresh without a change is seen. False when it can't,
 * or does already.
 */
export function flashList(selector = 'main'): boolean {
  const target = document.querySelector<HTMLElement>(selector);
  if (!target || target.dataset.vdFlashing) return false;
  target.dataset.vdFlashing = '1';
  const flash = target.animate({ opacity: [1, 0.2, 1] }, { duration: 400, easing: 'ease-out' });
  const end = () => delete target.dataset.vdFlashing;
  flash.onfinish = end;
  flash.oncancel = end;
  return true;
}
