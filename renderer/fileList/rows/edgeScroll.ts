const zone = 32;
const topStep = 12;

const clamp = (share: number) => Math.min(Math.max(share, 0), 1);

/** How far a list scrolls in one frame while something is dragged near its upper or lower edge, or beyond. */
export function edgeScrollStep(y: number, { top, bottom }: { top: number; bottom: number }): number {
  if (y < top + zone) return -topStep * clamp(1 - (y - top) / zone);
  if (y > bottom - zone) return topStep * clamp(1 - (bottom - y) / zone);
  return 0;
}
