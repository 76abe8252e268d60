/** Knows whether the last run ended well. Nothing is noted down yet. */
export class TransferLifecycleLock {
  initOnStartup(): void {}

  dumpOnProcessGone(_kind: string, _reason: string, _exitCode: number | undefined): void {}

  markCleanExit(): void {}
}
