import type { BridgeRegistry } from '../bridge/registry';

/** Serves the network diagnostics. There are none yet. */
export function registerNetDiagHandlers(_registry: BridgeRegistry): void {}
