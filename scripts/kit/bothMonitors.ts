// What the main page starts to report.
export { initPageMonitor } from '../../renderer/telemetry/pageMonitor';
export { initTarrowTelemetry } from '../../renderer/telemetry/tarrow';
