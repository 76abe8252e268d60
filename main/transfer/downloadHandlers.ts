import type { BridgeRegistry } from '../bridge/registry';

/** Serves the download engine to pages. There is none yet. */
export function registerDownloadHandlers(_needs: { registry: BridgeRegistry }): void {}
