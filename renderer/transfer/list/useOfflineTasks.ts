import { useEffect, useEffectEvent } from 'react';
import type { Transfer } from '../useTransfer';
import { quietly } from './quietly';

/** While the page is open, the service is asked how far its own downloads are. */
export function useOfflineTasks({
  loadOfflineTasks,
  startOfflinePolling,
  stopOfflinePolling,
}: Transfer): void {
  const start = useEffectEvent(() => {
    quietly(loadOfflineTasks.run());
    quietly(startOfflinePolling.run());
  });
  const stop = useEffectEvent(() => quietly(stopOfflinePolling.run()));
  useEffect(() => {
    start();
    return () => stop();
  }, []);
}
