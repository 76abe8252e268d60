import type { TransferPerfReport } from '../../common/transferPerf';

type Direction = TransferPerfReport['direction'];

/** Reports crashes and the speed of transfers. Nothing is reported yet. */
export class Monitor {
  installEarlyErrorCapture(): void {}

  startCrashCapture(): void {}

  startMonitor(_uid: string | undefined): void {}

  setMonitorUid(_uid: string): void {}

  recordTransferPerf(_direction: Direction, _name: string, _milliseconds: number): void {}

  countTransferPerf(_direction: Direction, _name: string, _amount = 1): void {}

  addTransferPerfBytes(_direction: Direction, _bytes: number): void {}

  /** What a page has measured; it may be anything. */
  ingestTransferPerf(_reports: unknown): void {}
}
