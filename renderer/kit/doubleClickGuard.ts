import type { MouseEvent } from 'react';

/** A row's double-click handler that runs the action once, however often an impatient hand goes on clicking. */
export const doubleClickGuard =
  (action: () => void) =>
  (event: MouseEvent): void => {
    if (event.detail <= 2) action();
  };
