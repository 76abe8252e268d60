/*
 * Types the constructor that builds a `DownloadIntake` from the transfer parts.
 */
import type { DownloadIntake as Contract, TransferParts } from './parts';

export declare const DownloadIntake: new (parts: TransferParts) => Contract;
