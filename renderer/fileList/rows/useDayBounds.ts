import { useSyncExternalStore } from 'react';
import { type DayBounds, dayBounds } from '../kinds/listTime';

/** In milliseconds. A timer that ends at midnight would be late when the machine has slept. */
const spacing = 10_000;

function followClock(onTick: () => void): () => void {
  const timer = setInterval(onTick, spacing);
  return () => clearInterval(timer);
}

/** The days as they are now: a list that stays open is drawn anew when another one has begun. */
export function useDayBounds(): DayBounds {
  const today = useSyncExternalStore(followClock, () => dayBounds().todayStart);
  return dayBounds(today);
}
