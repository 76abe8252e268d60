import type { TransferRecovery as Contract, TransferParts } from './parts';

export declare const TransferRecovery: new (parts: TransferParts) => Contract;
