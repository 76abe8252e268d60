import type { UploadIntake as Contract, TransferParts } from './parts';

export declare const UploadIntake: new (parts: TransferParts) => Contract;
