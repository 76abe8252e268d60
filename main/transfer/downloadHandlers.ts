import type { BridgeRegistry } from '../bridge/registry';

/** Serves the download engine to pages. */
export function registerDownloadHandlers(_needs: { registry: BridgeRegistry }): void {}
