/** Collects how long the steps of transfers take. */
export interface TransferPerfReporter {
  record(direction: 'download' | 'upload', name: string, milliseconds: number): void;
  count(direction: 'download' | 'upload', name: string): void;
}

const idleReporter: TransferPerfReporter = { record: () => {}, count: () => {} };

/** Nothing is collected yet. */
export const getTransferPerfReporter = (): TransferPerfReporter => idleReporter;
