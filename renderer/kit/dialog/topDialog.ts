/** Of several open dialogs the one that lies above the others, and has the keys. */
export const topDialog = (closing?: HTMLElement | null): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('.lu-dialog__popup:not([data-closed])')]
    .filter(dialog => dialog !== closing)
    .at(-1);
