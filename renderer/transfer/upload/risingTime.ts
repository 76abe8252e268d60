/** Times of which the next is always later, also after a clock was put back. */
export function risingTime(now: () => number): () => number {
  let last = 0;
  return () => {
    last = Math.max(last + 1, Math.round(now()));
    return last;
  };
}
