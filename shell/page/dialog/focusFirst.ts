/** As a `ref`: the element has the focus from its first moment. */
export function focusFirst(element: HTMLElement | null): void {
  element?.focus();
}
