import { selectorName } from '../../core/texts';

interface Interaction {
  duration: number;
  /** The element, by name. */
  target: string;
}

const mostKept = 10;
/** Browsers number interactions in steps of seven, and one in fifty may be slower than what counts. */
const step = 7;
const ignoredShare = 50;

/** How long the page has let people wait for an answer to a click or key. */
export class Interactions {
  private readonly slowest = new Map<number, Interaction>();
  private smallestId = Number.POSITIVE_INFINITY;
  private largestId = 0;
  private countBefore = 0;
  private readonly observer = new PerformanceObserver(list => {
    for (const entry of list.getEntries() as PerformanceEventTiming[]) this.add(entry);
  });

  constructor() {
    this.observer.observe({
      type: 'event',
      durationThreshold: 40,
      buffered: true,
    } as PerformanceObserverInit);
    this.observer.observe({ type: 'first-input', buffered: true });
  }

  /** The one that counts. */
  get value(): Interaction | undefined {
    const longestFirst = [...this.slowest.values()].sort((one, other) => other.duration - one.duration);
    const position = Math.floor((this.count - this.countBefore) / ignoredShare);
    return longestFirst[Math.min(longestFirst.length - 1, position)];
  }

  add({ interactionId: id = 0, duration, entryType, target }: PerformanceEventTiming): void {
    if (!id && entryType !== 'first-input') return;
    if (id) {
      this.smallestId = Math.min(this.smallestId, id);
      this.largestId = Math.max(this.largestId, id);
    }
    if (duration <= (this.slowest.get(id)?.duration ?? 0)) return;
    this.slowest.set(id, { duration, target: target instanceof Element ? selectorName(target) : '' });
    if (this.slowest.size <= mostKept) return;
    const [fastest] = [...this.slowest].reduce((least, each) =>
      each[1].duration < least[1].duration ? each : least,
    );
    this.slowest.delete(fastest);
  }

  clear(): void {
    this.countBefore = this.count;
    this.slowest.clear();
  }

  stop(): void {
    this.observer.disconnect();
  }

  private get count(): number {
    return this.largestId ? (this.largestId - this.smallestId) / step + 1 : 0;
  }
}
