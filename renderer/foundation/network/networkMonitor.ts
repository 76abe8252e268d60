import type { NetworkService } from './NetworkService';

type NetworkMonitor = Pick<NetworkService, 'isOnline'>;

/** Until a page installs its own, the network counts as there. */
let monitor: NetworkMonitor = { isOnline: () => true };

export const getNetworkMonitor = (): NetworkMonitor => monitor;

export function setNetworkMonitor(service: NetworkMonitor): void {
  monitor = service;
}
