/**
 * Fails when the work takes longer: no wait for a page or the browser is without an end. However long this process stands
 * still meanwhile, that is one part of the time: answers that have come are read only after a timer that is due.
 */
export function within<Value>(work: Promise<Value>, limitMs: number, what: string): Promise<Value> {
  return new Promise((resolve, reject) => {
    let partsLeft = 10;
    const timer = setInterval(() => {
      if (--partsLeft) return;
      clearInterval(timer);
      reject(new Error(`${what}: no answer after ${limitMs} ms`));
    }, limitMs / partsLeft);
    work.then(resolve, reject).finally(() => clearInterval(timer));
  });
}

/** Fails with the reason of the signal, also when the work never hears of it. */
export function unlessAborted<Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason);
    if (signal.aborted) abort();
    signal.addEventListener('abort', abort);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}
