import type { Frame } from 'playwright-core';

/** Something that the page can show, as an expression for it. */
export type Look = string;

/** The function runs in the page. */
export const look = <Args extends unknown[]>(isShown: (...args: Args) => unknown, ...args: Args): Look =>
  `(${isShown})(${args.map(arg => JSON.stringify(arg)).join(', ')})`;

export interface Watched {
  /** For each look, in their order: when a frame had shown it, and which one, counted from the first click or key. */
  seen: { ms: number; frame: number }[];
  /** How long each frame stayed until the next, in milliseconds. */
  frames: number[];
}

/** Watches the page from the first thing that a person does until it has shown all that is looked for. */
export async function watchFrames(
  page: Frame,
  act: () => Promise<unknown>,
  ...looks: Look[]
): Promise<Watched> {
  const isShown = looks.map(each => `() => ${each}`).join(', ');
  // The runner of this script marks named functions, and the page doesn't know how.
  await page.evaluate(`globalThis.__name = named => named; globalThis.watched = (${watch})([${isShown}]); 0`);
  await act();
  const limit = AbortSignal.timeout(180_000);
  return Promise.race([
    page.evaluate<Watched>('watched'),
    new Promise<never>((_, reject) => {
      limit.onabort = () => reject(new Error(`Never seen in the page: ${looks.join('\n')}`));
    }),
  ]);
}

/** Runs in the page. */
function watch(looks: (() => unknown)[]): Promise<Watched> {
  const seen: Watched['seen'] = [];
  const frames: number[] = [];
  let began = 0;
  const isWaiting = new AbortController();
  const { signal } = isWaiting;
  const begin = () => {
    began = performance.now();
    frames.length = 0;
  };
  // A button that is held drags; one that is let go clicks, and that is when the page acts.
  addEventListener('mousedown', begin, { capture: true, signal });
  for (const type of ['click', 'keydown', 'wheel']) {
    const beginAtLast = () => {
      isWaiting.abort();
      begin();
    };
    addEventListener(type, beginAtLast, { capture: true, passive: true, signal });
  }
  return new Promise(resolve => {
    let last = performance.now();
    // A message that a frame sends itself arrives when it is drawn. The next frame doesn't wait for it: while people
    // scroll, messages come late, and several frames would count as one.
    const { port1: drawn, port2: drawing } = new MessageChannel();
    drawn.onmessage = () => {
      const ms = performance.now() - began;
      looks.forEach((isShown, place) => {
        if (!seen[place] && isShown()) seen[place] = { ms, frame: frames.length };
      });
      if (looks.some((_, place) => !seen[place])) return;
      cancelAnimationFrame(coming);
      resolve({ seen, frames });
    };
    const next = () => {
      // The frame's own time is when it was due, however late it comes.
      const now = performance.now();
      if (began) frames.push(now - last);
      last = now;
      if (began) drawing.postMessage(0);
      coming = requestAnimationFrame(next);
    };
    let coming = requestAnimationFrame(next);
  });
}
