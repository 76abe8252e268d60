/*
 * Types the constructor that builds a `DownloadRetries` from the transfer parts.
 */
import type { DownloadRetries as Contract, TransferParts } from './parts';

export declare const DownloadRetries: new (parts: TransferParts) => Contract;
