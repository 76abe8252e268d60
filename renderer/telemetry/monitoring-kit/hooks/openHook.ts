/*
 * Tells observers before the page's window.open runs; the wrapper is set at the first watch and
 * stays when observers leave.
 */
import { Observers } from './Observers';
import { replace } from './replace';

const observers = new Observers<() => void>();
let isWrapped = false;

/** The page opens a window. */
export function watchOpenedWindows(observer: () => void): () => void {
  if (!isWrapped) {
    isWrapped = true;
    replace(window, 'open', (original, self, given) => {
      observers.tell(told => told());
      return Reflect.apply(original, self, given);
    });
  }
  return observers.add(observer);
}
