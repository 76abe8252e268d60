import type { BridgeRegistry } from '../bridge/registry';

/** Lets pages cancel and pause their transfers. There are none yet. */
export function registerTransferCancelHandlers(_needs: { registry: BridgeRegistry }): void {}
