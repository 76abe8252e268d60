import { useEffect, useEffectEvent, useRef } from 'react';
import { useService } from '../container/useService';
import { networkServiceToken } from './NetworkService';

/** In seconds; from then on the last one holds. */
const delays = [2, 4, 8, 16, 30];

/** Does again what has failed: after a while, and at once when the network is back. */
export function useRetries(state: 'failed' | 'done' | 'other', retry: () => unknown): void {
  const network = useService(networkServiceToken);
  const failures = useRef(0);
  const again = useEffectEvent(() => void retry());
  useEffect(() => {
    if (state === 'done') failures.current = 0;
    if (state !== 'failed') return;
    const delay = delays[Math.min(failures.current, delays.length - 1)]!;
    failures.current += 1;
    const timer = setTimeout(() => again(), delay * 1000);
    const stop = network.onStatusChange(isOnline => isOnline && again());
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [state, network]);
}
