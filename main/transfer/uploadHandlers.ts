import type { BridgeRegistry } from '../bridge/registry';

/** Serves the upload engine to pages. There is none yet. */
export function registerUploadHandlers(_needs: { registry: BridgeRegistry }): void {}
