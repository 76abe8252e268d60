// Each is a `ref`: the element has the focus from its first moment.

export function focusFirst(element: HTMLElement | null): void {
  element?.focus();
}

/** Whoever types a new name mostly wants to keep the ending. */
export function focusName(field: HTMLInputElement | null): void {
  if (!field) return;
  const dot = field.value.lastIndexOf('.');
  field.focus();
  field.setSelectionRange(0, dot > 0 ? dot : field.value.length);
}
