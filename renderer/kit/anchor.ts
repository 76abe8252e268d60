import type { RefObject } from 'react';

/** The element that an overlay belongs to. */
export type Anchor = Element | null | RefObject<Element | null>;

const anchorReasons = ['outside-press', 'focus-out'];

const elementOf = (anchor: Anchor | undefined) => (anchor && 'current' in anchor ? anchor.current : anchor);

/** What the control is called on which an overlay hangs. */
export const nameOfAnchor = (anchor: Anchor | undefined): string | undefined =>
  elementOf(anchor)?.ariaLabel ?? elementOf(anchor)?.textContent;

/**
 * Whether the overlay closes because of its own anchor: the press on the button that opened it, or the focus going
 * back to the field it helps. Such an overlay stays, as the anchor itself says what happens then.
 */
export function comesFromAnchor(anchor: Anchor | undefined, reason: string, event: Event): boolean {
  if (!anchorReasons.includes(reason)) return false;
  const target = reason === 'focus-out' ? (event as FocusEvent).relatedTarget : event.target;
  return target instanceof Node && Boolean(elementOf(anchor)?.contains(target));
}
