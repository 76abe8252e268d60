import { giveUpAfter } from '../../common/limit';
import type { ShellPage } from '../../shell/types';
import { settledWithin } from './settledWithin';

/**
 * Lets the pages run their unload handlers and close, and waits until they have or a limit has passed. Answers whether
 * all have closed. They are asked in the given order: pages share a thread, and one that hangs stops those after it. Only
 * one that hangs is silent for `silenceMs`: on a slow machine, others may first have to work off what was typed.
 */
export async function closePagesForQuit(
  pages: readonly ShellPage[],
  { silenceMs, longestMs }: { silenceMs: number; longestMs: number },
): Promise<boolean> {
  let stopLimit = () => {};
  const silence = new Promise<undefined>(resolve => {
    const listen = () => {
      stopLimit();
      stopLimit = giveUpAfter(silenceMs, () => resolve(undefined));
    };
    for (const page of pages) page.heard.on(listen);
    listen();
  });
  const closed = pages
    .filter(page => !page.destroyed)
    .map(
      page =>
        new Promise<void>(resolve => {
          page.closed.once(resolve);
          page.closeAfterUnload(longestMs);
        }),
    );
  return (await settledWithin(Promise.race([Promise.all(closed), silence]), longestMs)) !== undefined;
}
