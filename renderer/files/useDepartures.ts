import { useMemo, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';

/** Which items a list dims, because the service is busy with them. */
export function useDepartures() {
  /** One list for each action that runs. */
  const [departures, setDepartures] = useState<readonly (readonly DiskItem[])[]>([]);
  const leaving = useMemo(() => new Set(departures.flat().map(({ key }) => key)), [departures]);
  return {
    /** By their keys. */
    leaving,
    async sendAway<Outcome>(items: readonly DiskItem[], action: () => Promise<Outcome>): Promise<Outcome> {
      setDepartures(others => [...others, items]);
      const outcome = await action();
      setDepartures(others => others.filter(other => other !== items));
      return outcome;
    },
  };
}
