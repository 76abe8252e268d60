import type { PlatformAdapter } from '../platform/PlatformAdapter';
import type { NetworkStatus } from './NetworkService';

/** Feeds a network service with the state that the host sees, now and whenever it changes. */
export const followHostNetwork =
  (network: PlatformAdapter['network']) => (setStatus: (status: NetworkStatus) => void) => {
    const stop = network.onNetworkEvent(({ state }) => setStatus(state.status));
    network.getNetworkState().then(
      ({ status }) => setStatus(status),
      error => console.error('[NetworkService] getNetworkState failed:', error),
    );
    return stop;
  };
