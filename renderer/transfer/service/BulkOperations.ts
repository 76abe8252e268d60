import type { BulkOperations as Contract, TransferParts } from './parts';

export declare const BulkOperations: new (parts: TransferParts) => Contract;
