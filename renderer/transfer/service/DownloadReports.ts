/*
 * Types the constructor that builds a `DownloadReports` from the transfer parts.
 */
import type { DownloadReports as Contract, TransferParts } from './parts';

export declare const DownloadReports: new (parts: TransferParts) => Contract;
