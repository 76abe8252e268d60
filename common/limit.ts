const mostBeats = 10;
/** In milliseconds. */
const shortestBeat = 1000;

/**
 * Gives up after so many milliseconds, unless it is stopped before. All limits that give something up for a person count
 * like this: what has come while the machine stood still is read only after a timer that is due, so such a time is no part
 * of the limit. Answers what stops it.
 */
export function giveUpAfter(limitMs: number, giveUp: () => void): () => void {
  let beatsLeft = Math.min(Math.max(Math.ceil(limitMs / shortestBeat), 1), mostBeats);
  const beat = limitMs / beatsLeft;
  let timer: ReturnType<typeof setTimeout>;
  const wait = () => {
    const from = performance.now();
    timer = setTimeout(() => {
      const stoodStill = performance.now() - from > beat + Math.min(beat, shortestBeat) / 2 + 50;
      if (!stoodStill) beatsLeft--;
      if (beatsLeft) wait();
      else giveUp();
    }, beat);
  };
  wait();
  return () => clearTimeout(timer);
}

/** Aborts after so many milliseconds. */
export function signalAfter(limitMs: number): AbortSignal {
  const over = new AbortController();
  giveUpAfter(limitMs, () => over.abort(new Error(`No answer after ${limitMs} ms`)));
  return over.signal;
}
