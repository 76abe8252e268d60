const taken = 'input:not([type=checkbox]), textarea, [role=dialog]';

/** Answers a function that tells whether somebody has begun to type or to answer a question since. */
export function watchFocus(): () => boolean {
  const before = document.activeElement;
  return () => {
    const now = document.activeElement;
    return now !== before && !!now?.closest(taken);
  };
}
