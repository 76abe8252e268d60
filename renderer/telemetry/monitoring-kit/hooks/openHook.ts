import { Observers } from './Observers';

const observers = new Observers<() => void>();
let isWrapped = false;

/** The page opens a window. */
export function watchOpenedWindows(observer: () => void): () => void {
  if (!isWrapped) {
    isWrapped = true;
    const original = window.open;
    window.open = function open(this: unknown, ...given) {
      observers.tell(told => told());
      return Reflect.apply(original, this, given);
    };
  }
  return observers.add(observer);
}
