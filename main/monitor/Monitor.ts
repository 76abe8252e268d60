/** Reports crashes and the speed of transfers. Nothing is reported yet. */
export class Monitor {
  installEarlyErrorCapture(): void {}

  startCrashCapture(): void {}

  startMonitor(_uid: string | undefined): void {}

  setMonitorUid(_uid: string): void {}
}
