interface LayoutShift extends PerformanceEntry {
  value: number;
  hadRecentInput: boolean;
}

const longestWindowMs = 5000;
const longestGapMs = 1000;

/** The largest sum of jumps that follow each other closely. */
export class LayoutShifts {
  value = 0;
  private sum = 0;
  private firstAt = 0;
  private lastAt = Number.NEGATIVE_INFINITY;
  private readonly observer = new PerformanceObserver(list => {
    for (const shift of list.getEntries() as LayoutShift[]) this.add(shift);
  });

  constructor() {
    this.observer.observe({ type: 'layout-shift', buffered: true });
  }

  add({
    value,
    hadRecentInput,
    startTime,
  }: Pick<LayoutShift, 'value' | 'hadRecentInput' | 'startTime'>): void {
    if (hadRecentInput) return;
    const isSameWindow = startTime - this.lastAt < longestGapMs && startTime - this.firstAt < longestWindowMs;
    if (!isSameWindow) {
      this.sum = 0;
      this.firstAt = startTime;
    }
    this.sum += value;
    this.lastAt = startTime;
    this.value = Math.max(this.value, this.sum);
  }

  clear(): void {
    this.value = 0;
    this.sum = 0;
    this.lastAt = Number.NEGATIVE_INFINITY;
  }

  stop(): void {
    this.observer.disconnect();
  }
}
