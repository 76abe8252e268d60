/*
 * Tells observers of possible route changes, through the history methods and the browser's own
 * events. It is set up once, at the first watch.
 */
import { Observers } from './Observers';
import { replace } from './replace';

const observers = new Observers<() => void>();
let isWrapped = false;

/** The page may have another address now. */
export function watchRoutes(observer: () => void): () => void {
  wrap();
  return observers.add(observer);
}

function wrap(): void {
  if (isWrapped) return;
  isWrapped = true;
  const tell = () => observers.tell(observer => observer());
  for (const name of ['pushState', 'replaceState'] as const) {
    replace(History.prototype, name, (original, self, given) => {
      // This goes first, so that observers find the new address in location.
      Reflect.apply(original, self, given);
      tell();
    });
  }
  window.addEventListener('hashchange', tell);
  window.addEventListener('popstate', tell);
}
