import type { BridgeRegistry } from '../bridge/registry';

/** Serves the network diagnostics. */
export function registerNetDiagHandlers(_registry: BridgeRegistry): void {}
