import { onFCP, onLCP } from 'web-vitals';

type Paint = 'FCP' | 'LCP';
type Heard = (paint: Paint, ms: number) => void;

const listeners = new Set<Heard>();
const known = new Map<Paint, number>();
let isWatching = false;

/** The first paint and the largest. The package never stops, so it starts once for the page. */
export function watchPaints(heard: Heard): () => void {
  if (!isWatching) {
    isWatching = true;
    const take = ({ name, value }: { name: Paint; value: number }) => {
      if (!(value > 0 && value < Number.MAX_SAFE_INTEGER)) return;
      known.set(name, value);
      for (const listener of listeners) listener(name, value);
    };
    // Without it, the largest paint is only known after the page has gone.
    onFCP(take, { reportAllChanges: true });
    onLCP(take, { reportAllChanges: true });
  }
  for (const [paint, ms] of known) heard(paint, ms);
  listeners.add(heard);
  return () => listeners.delete(heard);
}
