import { useEffect, useEffectEvent, useRef } from 'react';
import { useService } from '../container/useService';
import { networkServiceToken } from './NetworkService';
import { retryLater } from './retryLater';

/** Does again what a screen has failed to do, until it is done. */
export function useRetries(state: 'failed' | 'done' | 'other', retry: () => unknown): void {
  const network = useService(networkServiceToken);
  const failures = useRef(0);
  const again = useEffectEvent(() => void retry());
  useEffect(() => {
    if (state === 'done') failures.current = 0;
    if (state !== 'failed') return;
    return retryLater(network, failures.current++, () => again());
  }, [state, network]);
}
