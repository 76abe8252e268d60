/*
 * Types the constructor that builds a `DownloadHandOff` from the transfer parts.
 */
import type { DownloadHandOff as Contract, TransferParts } from './parts';

export declare const DownloadHandOff: new (parts: TransferParts) => Contract;
