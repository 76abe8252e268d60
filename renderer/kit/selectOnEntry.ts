import type { FocusEvent } from 'react';

const behindAnotherWindow = new WeakSet<Element>();

/** Of a field whose first letter takes the place of what is there. Whoever only was in another window writes on. */
export const selectOnEntry = {
  onFocus({ target }: FocusEvent<HTMLInputElement>): void {
    if (!behindAnotherWindow.delete(target)) target.select();
  },
  onBlur({ target }: FocusEvent<HTMLInputElement>): void {
    if (document.activeElement === target) behindAnotherWindow.add(target);
  },
};
