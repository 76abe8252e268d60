import type { ShellPage } from '../../shell/types';
import { settledWithin } from './settledWithin';

/**
 * Lets the pages run their unload handlers and close, and waits until they have or the limit has passed. Answers
 * whether all have closed. They are asked in the given order: pages share a thread, and one that hangs stops those
 * after it.
 */
export async function closePagesForQuit(pages: readonly ShellPage[], limitMs: number): Promise<boolean> {
  const closed = pages
    .filter(page => !page.destroyed)
    .map(
      page =>
        new Promise<void>(resolve => {
          page.closed.once(resolve);
          page.closeAfterUnload(limitMs);
        }),
    );
  return (await settledWithin(Promise.all(closed), limitMs)) !== undefined;
}
