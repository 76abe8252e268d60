interface TarrowOptions {
  appVersion: string;
  osArch: string;
  appEnv: 'PRODUCTION';
  channel: 'stable';
  isDev: boolean;
}

/** Reports how transfers fare. Nothing is reported yet. */
export function initTarrowTelemetry(_options: TarrowOptions): void {}

/** Whose transfers they are; empty for nobody's. */
export function setTarrowUid(_uid: string): void {}

/** Sends again what could not be sent before. */
export function replayTarrowQueue(): void {}
