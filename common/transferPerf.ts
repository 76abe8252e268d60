/** How long steps of transfers took, and what was counted meanwhile. */
export interface TransferPerfReport {
  direction: 'upload' | 'download';
  metrics?: { name: string; ms: number }[];
  /** One when no value is given. */
  counts?: { name: string; value?: number }[];
}
