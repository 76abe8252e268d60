/** In milliseconds. */
const pauseAfterJump = 100;

/**
 * Tells while a list scrolls by more than its height at a time, and when it has landed. The next jump would replace what
 * is drawn outside of the view before anybody sees it. A list that has just come counts as landing, too.
 */
export function followJumps(list: HTMLElement, onChange: (isJumping: boolean) => void): () => void {
  let lastTop = list.scrollTop;
  let landing = setTimeout(onChange, pauseAfterJump, false);
  const look = () => {
    const { scrollTop, clientHeight } = list;
    if (Math.abs(scrollTop - lastTop) > clientHeight) {
      onChange(true);
      clearTimeout(landing);
      landing = setTimeout(onChange, pauseAfterJump, false);
    }
    lastTop = scrollTop;
  };
  list.addEventListener('scroll', look, { passive: true });
  return () => {
    list.removeEventListener('scroll', look);
    clearTimeout(landing);
    onChange(false);
  };
}
