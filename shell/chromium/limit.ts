import { giveUpAfter } from '../../common/limit';

/** Fails when the work takes longer: no wait for a page or the browser is without an end. */
export function within<Value>(work: Promise<Value>, limitMs: number, what: string): Promise<Value> {
  return new Promise((resolve, reject) => {
    const late = () => reject(new Error(`${what}: no answer after ${limitMs} ms`));
    work.then(resolve, reject).finally(giveUpAfter(limitMs, late));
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
