import type { EditUploads as Contract, TransferParts } from './parts';

export declare const EditUploads: new (parts: TransferParts) => Contract;
