import type { Connection } from './connection';

/** In milliseconds: a page that gets to a key so late is behind, and others may still be on their way to it for so long. */
const late = 200;
const longestPause = 500;
const beat = 1000;

/**
 * A page that is behind with what was typed on a slow machine says so again and again: one that hangs can't. Answers what
 * ends when it has caught up.
 */
export function watchLateKeys(connection: Connection): () => Promise<void> {
  let behindUntil = 0;
  let toldAt = 0;
  window.addEventListener(
    'keydown',
    ({ isTrusted, timeStamp }) => {
      const now = performance.now();
      if (!isTrusted || now - timeStamp < late) return;
      behindUntil = now + longestPause;
      if (now - toldAt < beat) return;
      toldAt = now;
      connection.tell({ kind: 'behind' });
    },
    true,
  );
  return async () => {
    while (performance.now() < behindUntil)
      await new Promise(resolve => setTimeout(resolve, behindUntil - performance.now()));
  };
}
