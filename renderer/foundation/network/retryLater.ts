import type { NetworkService } from './NetworkService';

/** In seconds; from then on the last one holds. */
const delays = [2, 4, 8, 16, 30];

/**
 * Does again what has failed so many times before: after a while, and at once when the network is back. Both may happen
 * until the answer is called.
 */
export function retryLater(
  network: Pick<NetworkService, 'onStatusChange'>,
  failures: number,
  retry: () => void,
): () => void {
  const timer = setTimeout(retry, delays[Math.min(failures, delays.length - 1)]! * 1000);
  const stop = network.onStatusChange(isOnline => isOnline && retry());
  return () => {
    clearTimeout(timer);
    stop();
  };
}
