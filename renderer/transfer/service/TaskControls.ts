import type { TaskControls as Contract, TransferParts } from './parts';

export declare const TaskControls: new (parts: TransferParts) => Contract;
