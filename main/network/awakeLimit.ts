import type { Stop } from '../../shell/signal';

const beatMs = 1000;

/**
 * Aborts after so many milliseconds. Counts beats, not time: what was answered while this machine stood still has yet to
 * be read.
 */
export function awakeLimit(limitMs: number): { signal: AbortSignal; stop: Stop } {
  const over = new AbortController();
  let rest = limitMs;
  let timer: NodeJS.Timeout | undefined;
  const beat = () => {
    if (rest <= 0) {
      over.abort(new Error(`No answer after ${limitMs} ms`));
      return;
    }
    const wait = Math.min(rest, beatMs);
    rest -= wait;
    timer = setTimeout(beat, wait).unref();
  };
  beat();
  return { signal: over.signal, stop: () => clearTimeout(timer) };
}
