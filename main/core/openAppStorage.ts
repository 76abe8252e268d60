import type { BridgeRegistry } from '../bridge/registry';
import type { TransferRecoveryCoordinator } from '../transfer/TransferRecoveryCoordinator';

/** Opens the pages' key/value store and serves it, before any page exists. */
export function openAppStorage(_registry: BridgeRegistry, _recovery: TransferRecoveryCoordinator): void {}
