import type { BridgeRegistry } from '../bridge/registry';

/** Serves the upload engine to pages. */
export function registerUploadHandlers(_needs: { registry: BridgeRegistry }): void {}
