/*
 * Types the constructor that builds a `DownloadWaits` from the transfer parts.
 */
import type { DownloadWaits as Contract, TransferParts } from './parts';

export declare const DownloadWaits: new (parts: TransferParts) => Contract;
