import type { UploadSteps as Contract, TransferParts } from './parts';

export declare const UploadSteps: new (parts: TransferParts) => Contract;
