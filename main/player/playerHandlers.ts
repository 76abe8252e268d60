import type { Stop } from '../../shell/signal';
import type { BridgeRegistry } from '../bridge/registry';

/** Serves the external video player. There is none yet. */
export function registerPlayerHandlers(_registry: BridgeRegistry): Stop {
  return () => {};
}
